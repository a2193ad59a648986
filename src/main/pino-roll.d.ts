declare module 'pino-roll' {
  export default function open(options: {
    file: string;
    extension?: string;
    size?: string;
    limit?: { count: number };
    mkdir?: boolean;
  }): Promise<{ write(line: string): void; end(): void; flushSync(): void }>;
}
