/**
 * Types the options and the stream of `pino-roll` that `openLogFile` relies on, including its
 * `error` event.
 */
declare module 'pino-roll' {
  export default function open(options: {
    file: string;
    extension?: string;
    size?: string;
    limit?: { count: number; removeOtherLogFiles?: boolean };
    mkdir?: boolean;
    sync?: boolean;
  }): Promise<{ write(line: string): void; on(event: 'error', listener: (error: Error) => void): unknown }>;
}
