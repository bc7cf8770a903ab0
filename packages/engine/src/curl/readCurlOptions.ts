export interface CurlOption {
  /** The long name without its dashes, also where the letter was written. An address on its own has "url". */
  name: string;
  /** As the command names it, such as "-H"; without the value, which may be secret. */
  written: string;
  /** Empty for an option that takes none. */
  value: string;
}

const namesByLetter = new Map(
  `A:user-agent b:cookie c:cookie-jar C:continue-at d:data D:dump-header e:referer E:cert F:form g:globoff G:get H:header
  I:head K:config L:location m:max-time o:output P:ftp-port Q:quote r:range t:telnet-option T:upload-file u:user
  U:proxy-user w:write-out x:proxy X:request y:speed-time Y:speed-limit z:time-cond ::next`
    .split(/\s+/)
    .map((pair) => [pair.charAt(0), pair.slice(2)]),
);

/** Also those that nobody reads: their values would be taken for addresses. */
export const takingValues = new Set(
  `abstract-unix-socket alt-svc aws-sigv4 cacert capath cert cert-type ciphers config connect-timeout connect-to
  continue-at cookie cookie-jar create-file-mode crlfile curves data data-ascii data-binary data-raw data-urlencode
  delegation dns-interface dns-ipv4-addr dns-ipv6-addr dns-servers doh-url dump-header ech egd-file engine etag-compare
  etag-save expect100-timeout form form-string ftp-account ftp-alternative-to-user ftp-method ftp-port ftp-ssl-ccc-mode
  happy-eyeballs-timeout-ms haproxy-clientip header hostpubmd5 hostpubsha256 hsts interface ip-tos json keepalive-cnt
  keepalive-time key key-type krb libcurl limit-rate local-port login-options mail-auth mail-from mail-rcpt max-filesize
  max-redirs max-time netrc-file noproxy oauth2-bearer output output-dir parallel-max pass pinnedpubkey preproxy proto
  proto-default proto-redir proxy proxy-cacert proxy-capath proxy-cert proxy-cert-type proxy-ciphers proxy-crlfile
  proxy-header proxy-key proxy-key-type proxy-pass proxy-pinnedpubkey proxy-service-name proxy-tls13-ciphers
  proxy-tlsauthtype proxy-tlspassword proxy-tlsuser proxy-user proxy1.0 pubkey quote random-file range rate referer
  request request-target resolve retry retry-delay retry-max-time sasl-authzid service-name socks4 socks4a socks5
  socks5-gssapi-service socks5-hostname speed-limit speed-time stderr telnet-option tftp-blksize time-cond tls-max
  tls13-ciphers tlsauthtype tlspassword tlsuser trace trace-ascii trace-config unix-socket upload-file url url-query user
  user-agent variable write-out`.split(/\s+/),
);

/** A password may hold a `%` that encodes nothing. */
const percentDecode = (text: string): string =>
  text.replace(/(%[\da-f]{2})+/gi, (bytes) => {
    try {
      return decodeURIComponent(bytes);
    } catch {
      return bytes;
    }
  });

/** The login of `user:password@host` becomes a `-u`, where every reader finds it. An own `-u` goes before it. */
function separateLogin(options: CurlOption[]): CurlOption[] {
  const at = options.findIndex(({ name }) => name === 'url');
  const address = options[at];
  const [start, scheme = '', login = ''] = /^(\w+:\/\/)?([^/?#]*)@/.exec(address?.value ?? '') ?? [];
  if (!address || start === undefined) return options;
  const separated = [{ ...address, value: scheme + address.value.slice(start.length) }];
  if (!options.some(({ name }) => name === 'user'))
    separated.push({ name: 'user', written: '-u', value: percentDecode(login) });
  return options.toSpliced(at, 1, ...separated);
}

/** The options in the words that follow `curl`, in their order: `-sXPOST`, `--request POST` and `--request=POST` alike. */
export function readCurlOptions(words: readonly string[]): CurlOption[] {
  const options: CurlOption[] = [];
  for (let at = 0; at < words.length; at += 1) {
    const word = words[at] ?? '';
    const add = (name: string, written: string, joined?: string): boolean => {
      const takesValue = takingValues.has(name);
      if (takesValue && joined === undefined) at += 1;
      options.push({ name, written, value: takesValue ? (joined ?? words[at] ?? '') : '' });
      return takesValue;
    };
    if (word === '--' || word.trim() === '') continue;
    if (word.startsWith('--')) {
      const [written = ''] = word.split('=', 1);
      add(written.slice(2), written, written === word ? undefined : word.slice(written.length + 1));
    } else if (/^-./.test(word)) {
      for (let index = 1; index < word.length; index += 1) {
        const letter = word.charAt(index);
        if (add(namesByLetter.get(letter) ?? letter, `-${letter}`, word.slice(index + 1) || undefined)) break;
      }
    } else add('url', '--url', word);
  }
  return separateLogin(options);
}
