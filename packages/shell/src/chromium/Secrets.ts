/*
 * Encrypts texts with a key that stays in the system's keyring or else in a file of the user data
 * folder, and decrypts them again, or answers null where that fails. Protecting tries the keyring
 * first and may create a key; revealing asks only the place that the text's first letter names,
 * and creates none. Both go through one cache of key promises per instance, so that calls at the
 * same time share a lookup.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ShellSecrets } from '../index';

const CIPHER = 'aes-256-gcm';
const KEY_LENGTH = 32;

/** Where a key is kept; a protected text begins with the letter of its place. */
interface KeyPlace {
  read(): Promise<Buffer | null>;
  create(): Promise<Buffer>;
}

/** The system's own keyring, which opens with the user's session. */
async function openKeyring(userData: string): Promise<KeyPlace> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // The kernel's keyring would forget the key at the next start of the machine.
  const entry = new AsyncEntry('Pelmor', userData, { linux: { store: 'secret-service' } });
  return {
    read: async () => {
      const stored = await entry.getPassword();
      return stored ? Buffer.from(stored, 'base64') : null;
    },
    create: async () => {
      const key = randomBytes(KEY_LENGTH);
      await entry.setPassword(key.toString('base64'));
      return key;
    },
  };
}

/** For machines without a keyring: a file that only this user can read. */
function keyFile(userData: string): KeyPlace {
  const path = join(userData, 'secrets.key');
  const read = async () => {
    // Only a file that does not exist counts as no key yet; a denied read, for one, must not pass
    // for that.
    const key = await readFile(path).catch((failure: NodeJS.ErrnoException) => {
      if (failure.code === 'ENOENT') return null;
      throw failure;
    });
    return key?.length === KEY_LENGTH ? key : null;
  };
  return {
    read,
    create: async () => {
      // The flag 'wx' refuses to overwrite, so a key that another process wrote meanwhile survives
      // and is read back. A file of the wrong length also stays, and leads to the error below.
      await writeFile(path, randomBytes(KEY_LENGTH), { mode: 0o600, flag: 'wx' }).catch(() => {});
      const key = await read();
      if (!key) throw new Error(`${path} is damaged, and secrets cannot be kept without it.`);
      return key;
    },
  };
}

export class Secrets implements ShellSecrets {
  private readonly keys = new Map<string, Promise<Buffer | null>>();

  constructor(private readonly userData: string) {}

  async protect(text: string): Promise<string> {
    const { place, key } = await this.keyForNew();
    // GCM must not meet the same start value twice under one key, so each text draws its own.
    const start = randomBytes(12);
    const cipher = createCipheriv(CIPHER, key, start);
    const hidden = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    // Behind the letter come 12 bytes of start value, 16 of tag and the hidden text, which
    // `reveal` cuts apart at 12 and 28. 'pass wörd' takes 10 bytes in UTF-8, so 38 go into the
    // base64.
    return `${place}:${Buffer.concat([start, cipher.getAuthTag(), hidden]).toString('base64')}`;
  }

  async reveal(protectedText: string): Promise<string | null> {
    const [place = '', encoded = ''] = protectedText.split(':');
    try {
      const key = await this.key(place, false);
      if (!key) return null;
      const bytes = Buffer.from(encoded, 'base64');
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, 12)).setAuthTag(
        bytes.subarray(12, 28),
      );
      // `final` throws when the tag does not match, as with another key or a changed byte, and the
      // catch makes that null.
      return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      return null;
    }
  }

  private async keyForNew(): Promise<{ place: string; key: Buffer }> {
    for (const place of ['k', 'f']) {
      // A keyring that fails leads on to the file; behind the file there is nothing, so its error
      // goes to the caller.
      const key = await this.key(place, true).catch((failure) => {
        if (place === 'f') throw failure;
        return null;
      });
      if (key) return { place, key };
    }
    throw new Error('There is no place to keep a key for secrets.');
  }

  private key(place: string, creates: boolean): Promise<Buffer | null> {
    const known = this.keys.get(place);
    if (known) return known;
    const found = this.findKey(place, creates);
    this.keys.set(place, found);
    // A keyring that is locked now may be open the next time.
    found.then(
      (key) => key ?? this.keys.delete(place),
      () => this.keys.delete(place),
    );
    return found;
  }

  private async findKey(place: string, creates: boolean): Promise<Buffer | null> {
    const keys = place === 'k' ? await openKeyring(this.userData) : keyFile(this.userData);
    return (await keys.read()) ?? (creates ? keys.create() : null);
  }
}
