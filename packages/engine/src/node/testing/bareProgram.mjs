// The floor that sending is measured against: `node bareProgram.mjs <url> <times> [JSON to post]`.
// Node keeps its one connection open.
import { request } from 'node:http';

const [, , url, times, body] = process.argv;
const options = body
  ? {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(body) },
    }
  : {};

const send = () =>
  new Promise((resolve, reject) => {
    const sent = request(url, options, (response) => {
      const pieces = [];
      response.on('data', (piece) => pieces.push(piece));
      response.on('end', () => resolve(Buffer.concat(pieces)));
    });
    sent.on('error', reject);
    sent.end(body);
  });

for (let sent = 0; sent < Number(times); sent++) await send();
