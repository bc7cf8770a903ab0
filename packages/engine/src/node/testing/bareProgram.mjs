// The floor that sending is measured against: `node bareProgram.mjs <url> <times> [headers]`.
import { request } from 'node:http';

const [, , url, times, headers = '{}'] = process.argv;
const options = { headers: JSON.parse(headers) };

const send = () =>
  new Promise((resolve, reject) => {
    const sent = request(url, options, (response) => {
      const pieces = [];
      response.on('data', (piece) => pieces.push(piece));
      response.on('end', () => resolve(Buffer.concat(pieces)));
    });
    sent.on('error', reject);
    sent.end();
  });

for (let sent = 0; sent < Number(times); sent++) await send();
