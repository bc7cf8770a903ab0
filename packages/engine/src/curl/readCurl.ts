import type { LeaveOut } from './readCurlBody';
import { readCurlOptions } from './readCurlOptions';
import { type CurlRequest, readCurlRequest } from './readCurlRequest';
import { type ShellCommand, type ShellScript, splitShellCommands } from './splitShellCommands';

export interface CurlReading<Built> {
  /** One for each command. None where the words would be guesses; the first note then says why. */
  requests: Built[];
  /** For each request the lines between its command and the next, such as what a terminal printed; else empty. */
  outputs: string[];
  /** Sentences for the user. They name no value, since that may be secret. */
  notes: string[];
}

/** Comments and a prompt may stand before it. */
export const startsWithCurl = (text: string): boolean =>
  /^\s*(#.*\n\s*)*(\$ +)?curl(\.exe)?[\s\\]/.test(text);

const withoutPrompt = ({ words, ...rest }: ShellCommand): ShellCommand => ({
  ...rest,
  words: words[0] === '$' ? words.slice(1) : words,
});

const isCurl = ({ words }: ShellCommand) => words[0] === 'curl' || words[0] === 'curl.exe';

/** A sentence such as "curl is a program" has neither an option nor an address at its start. */
function isProse({ words }: ShellCommand): boolean {
  const [first] = readCurlOptions(words.slice(1));
  return (
    !first || (words[1]?.startsWith('-') !== true && !/^localhost$|[.:/]\w|:\/\/|^[{$]/.test(first.value))
  );
}

/** In Windows PowerShell, `curl` may be another program, whose `-Headers` would be a header "eaders" here. */
const ofPowerShell = /^-(uri|method|headers|body|contenttype|infile|outfile|usebasicparsing)$/i;

function problemOf({ hasUnclosedQuote, commands }: ShellScript): string {
  if (hasUnclosedQuote) return 'The curl command has a quote that is never closed.';
  const words = commands.filter(isCurl).flatMap((command) => command.words);
  const option = words.find((word) => ofPowerShell.test(word));
  return option ? `${option} is an option of PowerShell's own curl, not of curl.exe.` : '';
}

const withoutComments = (lines: string): string => (/^[^\S\n]*[^\s#]/m.test(lines) ? lines.trimEnd() : '');

/** Builds something of each request that a text's curl commands send. Nothing for a text that is no curl command. */
export function readCurl<Built>(
  text: string,
  build: (request: CurlRequest, leaveOut: LeaveOut, command: ShellCommand) => Built,
): CurlReading<Built> | undefined {
  const script = splitShellCommands(text);
  const commands = script.commands.map(withoutPrompt);
  const [first] = commands;
  if (!first || !isCurl(first) || isProse(first)) return undefined;
  const problem = problemOf(script);
  if (problem)
    return {
      requests: [],
      outputs: [],
      notes: [problem, 'So it stays text. Mend it and paste it again.'],
    };

  const leftOut = new Set<string>();
  const notes = new Set<string>();
  const leaveOut = (what: string) => void leftOut.add(what);
  const curls = commands.filter(isCurl);
  const requests = curls.map((command) => {
    const request = readCurlRequest(command, leaveOut);
    if (!request.url) notes.add('The curl command has no address.');
    if (command.hasExpansions)
      notes.add('Shell variables and $(…) stay as text: write {{name}} for a variable.');
    return build(request, leaveOut, command);
  });
  const outputs = curls.map(({ nextLine }, index) =>
    withoutComments(script.text.slice(nextLine, curls[index + 1]?.start)),
  );
  const linesOfCurls = new Set(curls.map(({ nextLine }) => nextLine));
  if (commands.some((command) => !isCurl(command) && linesOfCurls.has(command.nextLine)))
    leaveOut("the text that isn't part of a curl command");
  const summary = leftOut.size > 0 ? [`Left out of the curl command: ${[...leftOut].join(', ')}.`] : [];
  return { requests, outputs, notes: [...summary, ...notes] };
}
