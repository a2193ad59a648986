import { createInterface } from 'node:readline';
import { Writable } from 'node:stream';

export type Terminal = ReturnType<typeof openTerminal>;

/** Asks the person at the terminal. A question fails when they give up with Ctrl+C or Ctrl+D. */
export function openTerminal() {
  // The terminal's own echo is off while this reads, so keys that were typed ahead don't show either.
  let echoes = false;
  const output = new Writable({
    write(text: Buffer, _encoding, done) {
      if (echoes) process.stdout.write(text);
      done();
    },
  });
  const reader = createInterface({ input: process.stdin, output, terminal: process.stdin.isTTY, historySize: 0 });
  reader.on('line', () => (echoes = false));
  const lines = reader[Symbol.asyncIterator]();
  const nextLine = async (): Promise<string> => {
    const line = await lines.next();
    if (line.done) throw new Error('The question got no answer.');
    return line.value;
  };

  return {
    ask(question: string): Promise<string> {
      echoes = true;
      reader.setPrompt(question);
      reader.prompt();
      return nextLine();
    },
    /** The typed text doesn't show. */
    askInSecret(question: string): Promise<string> {
      echoes = false;
      process.stdout.write(question);
      return nextLine().finally(() => process.stdout.write('\n'));
    },
    close: () => reader.close(),
  };
}
