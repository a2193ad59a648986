import { base64ToBytes, bytesToBase64 } from '#basics/base64';
import { isDeep } from '#basics/isDeep';
import { parseJson } from '#basics/parseJson';
import { isPlainObject } from '#shared/settings/merge';

/** A message from a page. Calls are numbered, so that one sent again after a lost connection runs only once. */
export interface PageMessage {
  call?: { number: number; channel: string; args: unknown[] };
  /** The number of the newest host message that has arrived. */
  seen: number;
}

/** A message from the host. These are numbered too, so that those that got lost with a connection are sent again. */
export type HostMessage =
  | { number: number; answer: number; result?: unknown; error?: string }
  | { number: number; push: string; value: unknown }
  | { hello: Greeting }
  /** What the page was loaded for is over: other books are there, or somebody else is in. It gets no other message. */
  | { isOver: true };

/** The host's first message on each connection. Comes again when the page goes on with other books, or another person. */
export interface Greeting {
  resumed: boolean;
  lastCall: number;
  /** The books and the sign-in that the page was loaded for. It names them when it connects again. */
  loadedFor: string;
}

export const LOAD_ANEW =
  'Somebody has signed in, or other books are here, since this window was opened. Load it anew, then try again.';

/** In bytes. A list of 50,000 rows has 15 million when it is printed. */
export const MOST_IN_ALL = 128_000_000;
/** In letters, without the long texts. New prices for 80,000 items are as long, and to read more keeps the host from all others. */
const MOST = 5_000_000;
/** Longer texts, such as a file to save, travel behind the message, where nobody has to read them letter by letter. */
const LONG = 100_000;
const TEXT = '$text';

const STEP = 1024;

/** Other users of the computer see how long a message is, and from that a name or a sum in it. Blanks behind it change nothing else. */
export const inFullSteps = (message: string): string =>
  message + ' '.repeat(STEP - (new TextEncoder().encode(message).length % STEP));

/** Writes a message to the host. Undefined when it is more than that reads. */
export function writePageMessage({ call, seen }: PageMessage): string | undefined {
  const texts: string[] = [];
  const args = call?.args.map((arg) => {
    if (typeof arg !== 'string' || arg.length <= LONG) return arg;
    texts.push(arg);
    return { [TEXT]: arg.length };
  });
  const message = JSON.stringify({ call: call && { ...call, args }, seen });
  const length = texts.reduce((sum, text) => sum + text.length + 1, message.length);
  return message.length > MOST || length > MOST_IN_ALL ? undefined : [message, ...texts].join('\n');
}

/** Reads a message from a page. Undefined when the text isn't one. */
export function readPageMessage(text: string): PageMessage | undefined {
  // JSON has no line breaks.
  const end = text.indexOf('\n');
  let read = end < 0 ? text.length : end;
  const message = read > MOST ? undefined : parseJson(text.slice(0, read));
  if (!isPageMessage(message)) return undefined;
  const { call, seen } = message;
  const args = call?.args.map((arg) => {
    if (!isPlainObject(arg) || typeof arg[TEXT] !== 'number') return arg;
    const start = read + 1;
    read = start + arg[TEXT];
    return text.slice(start, read);
  });
  return call && args ? { call: { ...call, args }, seen } : message;
}

const isPageMessage = (message: unknown): message is PageMessage =>
  isPlainObject(message) && typeof message.seen === 'number' && (message.call === undefined || isCall(message.call));

const isCall = (call: unknown): boolean =>
  isPlainObject(call) &&
  typeof call.number === 'number' &&
  typeof call.channel === 'string' &&
  Array.isArray(call.args) &&
  !isDeep(call.args);

const BYTES = '$bytes';

/** Turns bytes into text, as calls travel as JSON. Only arguments themselves can be bytes. */
export function packArgs(args: readonly unknown[]): unknown[] {
  return args.map((arg) => (arg instanceof Uint8Array ? { [BYTES]: bytesToBase64(arg) } : arg));
}

/** Undoes `packArgs`. JSON turns an argument that was left out into null, which becomes undefined again. */
export function unpackArgs(args: readonly unknown[]): unknown[] {
  return args.map((arg) => {
    if (arg === null) return undefined;
    if (typeof arg === 'object' && BYTES in arg && typeof arg[BYTES] === 'string') return base64ToBytes(arg[BYTES]);
    return arg;
  });
}
