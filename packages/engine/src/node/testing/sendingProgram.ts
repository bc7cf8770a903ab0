// What the sender itself takes: `node sendingProgram.js <url> <times>`; prints its largest size in memory.
import { sendSecureRequest } from '../index';
import { peakMemory } from './peakMemory.mjs';

const [, , url = '', times] = process.argv;

for (let sent = 0; sent < Number(times); sent++)
  await sendSecureRequest(
    { url },
    { replaceVar: (text) => text, isDesktopApp: false, keepConnections: true },
  );
console.log(peakMemory());
