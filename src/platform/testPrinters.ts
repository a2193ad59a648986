import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, request, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { onTestFinished, vi } from 'vitest';
import type { CupsPrinter } from './cups';

type Field = [kind: number, name: string, value: string | Uint8Array];

/** A message as print systems send it: a number for what it says, then what it tells of each printer. */
function message(code: number, printers: Field[][]): Buffer {
  const bytes = ([kind, name, value]: Field): Buffer => {
    const data = Buffer.from(value as string);
    return Buffer.concat([Buffer.from([kind, 0, name.length]), Buffer.from(name), Buffer.from([0, data.length]), data]);
  };
  const group = (kind: number, fields: Field[]): Buffer[] => [Buffer.from([kind]), ...fields.map(bytes)];
  return Buffer.concat([
    Buffer.from([1, 1, code >> 8, code & 0xff, 0, 0, 0, 1]),
    ...group(1, [
      [0x47, 'attributes-charset', 'utf-8'],
      [0x48, 'attributes-natural-language', 'en'],
      [0x45, 'printer-uri', 'ipp://localhost/'],
    ]),
    ...printers.flatMap((fields) => group(4, fields)),
    Buffer.from([3]),
  ]);
}

/** Puts a print system in the place of the computer's own until the test ends. It has these printers, and prints nothing. */
export async function pretendPrinters(printers: Partial<CupsPrinter>[], byDefault?: string): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'printers-'));
  const socket = join(folder, 'cups.sock');
  const server = createServer((asked, answer) => {
    const told = printers.map(({ name = '', device = '', state = 3, isTemporary = false, members = [] }): Field[] => [
      [0x22, 'printer-is-temporary', Uint8Array.of(Number(isTemporary))],
      [0x23, 'printer-state', Uint8Array.of(0, 0, 0, state)],
      [0x42, 'printer-name', name],
      [0x45, 'device-uri', device],
      ...members.map((member, nth): Field => [0x42, nth ? '' : 'member-names', member]),
    ]);
    asked.resume().on('end', () => answer.end(message(0, told)));
  }).listen(socket);
  await once(server, 'listening');
  // As on a Mac, which looks at nothing else to find out in which language to answer.
  const inEnglish = `[ "\${SOFTWARE+set}$LANG" = setC ] && echo 'system default destination: ${byDefault}'`;
  writeFileSync(
    join(folder, 'lpstat'),
    `#!/bin/sh\necho '${socket}'\n${inEnglish} || echo 'Standardziel: ${byDefault}'\n`,
  );
  chmodSync(join(folder, 'lpstat'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    server.close();
    rmSync(folder, { recursive: true });
  });
}

/** Adds a printer for a while, which CUPS lets any user of the computer do. */
export async function addForAWhile(server: string, name: string, device: string): Promise<void> {
  const call = request({ socketPath: server, method: 'POST', headers: { 'Content-Type': 'application/ipp' } });
  call.end(
    message(0x4028, [
      [
        [0x42, 'printer-name', name],
        [0x45, 'device-uri', device],
      ],
    ]),
  );
  const [answer] = (await once(call, 'response')) as [IncomingMessage];
  const refusal = (await buffer(answer)).readUInt16BE(2);
  if (refusal) throw new Error(`The print system refuses the printer: ${refusal}`);
}
