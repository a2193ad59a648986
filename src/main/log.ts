import { join } from 'node:path';
import pino from 'pino';
import openRollingFile from 'pino-roll';

export type Log = pino.Logger;

const SECRETS = [
  'password',
  'appPassword',
  'token',
  'idToken',
  'apiKey',
  'key',
  'secret',
  'code',
  'body',
  'authorization',
  'cookie',
];

/**
 * Logs to a file of its own in the data folder, kept to the last ten of 5 MB each. The terminal, where people look for their
 * codes, shows only what went wrong, in short.
 */
export async function openLog(dataFolder: string): Promise<Log> {
  const terminal = { level: 'warn', stream: { write: writeToTerminal } } as const;
  try {
    return createLog([{ stream: await openLogFile(dataFolder) }, terminal]);
  } catch (error) {
    // The shop can still sell without a log file.
    const log = createLog([terminal]);
    log.warn({ err: error }, 'There is no log file, only these lines');
    return log;
  }
}

async function openLogFile(dataFolder: string): ReturnType<typeof openRollingFile> {
  const file = await openRollingFile({
    file: join(dataFolder, 'logs', 'tavo'),
    extension: '.log',
    size: '5m',
    limit: { count: 10, removeOtherLogFiles: true },
    mkdir: true,
    // Each line is written at once, because the last ones before a crash tell the most.
    sync: true,
  });
  // Without a listener, a full disk would raise an uncaught error, which would be logged and so fail again.
  file.on('error', () => undefined);
  return file;
}

export function createLog(streams: { level?: pino.Level; stream: { write(line: string): void } }[]): Log {
  return pino(
    {
      base: undefined,
      redact: { paths: SECRETS.flatMap((name) => [name, `*.${name}`, `*.*.${name}`]), censor: '[hidden]' },
      // Fields named `code` are hidden, as they may hold a one-time code. So a system error has its as `reason`.
      serializers: { err: describeError },
    },
    pino.multistream(streams),
  );
}

function describeError(error: unknown): unknown {
  if (!(error instanceof Error)) return { message: String(error) };
  return {
    kind: error.name,
    message: withoutSource(error.message),
    reason: 'code' in error ? error.code : undefined,
    stack: withoutSource(error.stack ?? ''),
  };
}

/** The JSON parser quotes the text, which may hold a secret. A pattern would be slow with a million quotes. */
function withoutSource(text: string): string {
  const [start, end] = [text.indexOf('"'), text.lastIndexOf(' is not valid JSON')];
  return start < 0 || end < start ? text : `${text.slice(0, start)}the text${text.slice(end)}`;
}

interface Line {
  time: number;
  msg?: string;
  err?: { message?: string };
}

/** The sync logs whole records. */
const MOST_IN_TERMINAL = 300;

function writeToTerminal(line: string): void {
  const { time, msg, err } = JSON.parse(line) as Line;
  const shorten = (text = ''): string =>
    text.length > MOST_IN_TERMINAL ? `${text.slice(0, MOST_IN_TERMINAL)}…` : text;
  const told = [new Date(time).toLocaleTimeString('en-GB'), shorten(msg), shorten(err?.message)];
  // What a page sends must not look like a line of the program, such as the address at which to sign in. So it has neither
  // an address nor blanks that fill a row.
  const text = told
    .filter(Boolean)
    .join(' · ')
    .replace(/[\p{C}\p{Z}]+|:\/\//gu, ' ');
  process.stderr.write(`${text}\n`);
}
