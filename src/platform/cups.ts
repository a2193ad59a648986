// Asks CUPS itself for its printers. Its own programs mix in what the network announces, and what people wrote about one.
import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';

export interface CupsPrinter {
  name: string;
  device: string;
  /** 3 means ready, 4 printing and 5 paused. */
  state: number;
  /** Whether CUPS forgets it when nobody has used it for a minute. Any user of the computer may add such a one. */
  isTemporary: boolean;
  /** Those that a class of printers hands its jobs to. */
  members: readonly string[];
}

/** The server is the path of a socket, or "host:port". */
export async function listCupsPrinters(server: string, limit: number): Promise<CupsPrinter[]> {
  const [, host, port] = /^([^/]+):(\d+)$/.exec(server) ?? [];
  const call = request({
    ...(host ? { host: host.replace(/^\[|\]$/g, ''), port } : { socketPath: server }),
    agent: false,
    method: 'POST',
    headers: { 'Content-Type': 'application/ipp' },
    signal: AbortSignal.timeout(limit),
  });
  call.on('error', () => undefined).end(QUESTION);
  const [answer] = (await once(call, 'response')) as [IncomingMessage];
  const bytes = await buffer(answer);
  if (answer.statusCode !== 200) throw new Error(`CUPS answers ${answer.statusCode}`);
  return readPrinters(bytes);
}

/** Each field has a kind, a name and a value; without a name, it is one more value of the field before. */
const field = (kind: number, name: string, value: string): Buffer =>
  Buffer.from([kind, 0, name.length, ...Buffer.from(name), 0, value.length, ...Buffer.from(value)]);

const WANTED = ['printer-name', 'device-uri', 'printer-state', 'printer-is-temporary', 'member-names'];
const [FIELDS, END, PRINTER] = [1, 3, 4];

const QUESTION = Buffer.concat([
  // Version 1.1, "list the printers", and the number of the question
  Buffer.from([1, 1, 0x40, 0x02, 0, 0, 0, 1, FIELDS]),
  field(0x47, 'attributes-charset', 'utf-8'),
  field(0x48, 'attributes-natural-language', 'en'),
  ...WANTED.map((name, index) => field(0x44, index ? '' : 'requested-attributes', name)),
  Buffer.from([END]),
]);

function readPrinters(answer: Buffer): CupsPrinter[] {
  const printers: Map<string, Buffer[]>[] = [];
  let values: Buffer[] = [];
  let at = 8;
  const next = (): Buffer => {
    const start = at + 2;
    at = start + answer.readUInt16BE(at);
    return answer.subarray(start, at);
  };
  while (at < answer.length) {
    const kind = answer.readUInt8(at++);
    if (kind === PRINTER) printers.push(new Map());
    // Such kinds begin a group of fields, or end the answer.
    if (kind < 0x10) continue;
    const [name, value] = [String(next()), next()];
    if (name) printers.at(-1)?.set(name, (values = []));
    values.push(value);
  }
  return printers.map((fields) => {
    const text = (name: string): string => String(fields.get(name)?.[0] ?? '');
    return {
      name: text('printer-name'),
      device: text('device-uri'),
      state: fields.get('printer-state')?.[0]?.readInt32BE() ?? 0,
      isTemporary: fields.get('printer-is-temporary')?.[0]?.[0] === 1,
      members: (fields.get('member-names') ?? []).map(String),
    };
  });
}
