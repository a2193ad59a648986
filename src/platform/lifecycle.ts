import { spawn } from 'node:child_process';
import { withUsualRights } from './files';

/** One Ctrl+C can arrive as two signals: from the terminal, and from a program that started this one. */
const ONE_KEY_PRESS_MS = 300;

/** Told whether the program stays ended, and doesn't start again by itself. */
type Step = (isForGood: boolean) => void | Promise<void>;

export type Life = ReturnType<typeof beginLife>;

/**
 * Lets the process end in an orderly way, whoever ends it, within `timeLimit` milliseconds whatever the steps do. What
 * nobody caught goes to `onFault`, and the program goes on.
 */
export function beginLife({ onFault, timeLimit = 8000 }: { onFault: (error: unknown) => void; timeLimit?: number }) {
  const steps: Step[] = [];
  let quitting: Promise<void> | undefined;
  let interrupted: number | undefined;
  const givenEnvironment = { ...process.env };

  const leave = async (exitCode: number, startAnew?: () => void): Promise<void> => {
    const end = startAnew ?? exit;
    setTimeout(() => {
      onFault(new Error(`Quitting took longer than ${timeLimit} ms.`));
      end(exitCode || 1);
    }, timeLimit);
    for (const step of steps.reverse()) {
      try {
        await step(startAnew === undefined);
      } catch (error) {
        // A step that fails doesn't stop the next ones. One of them may close the database.
        onFault(error);
      }
    }
    end(exitCode);
  };
  const quit = (exitCode = 0): Promise<void> => (quitting ??= leave(exitCode));

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK'] as const) {
    process.on(signal, () => {
      if (signal === 'SIGINT') {
        interrupted ??= performance.now();
        // Who presses Ctrl+C twice doesn't want to wait.
        if (performance.now() - interrupted > ONE_KEY_PRESS_MS) exit(130);
      }
      void quit();
    });
  }
  // Windows has no signals: the program that started this one asks by message, or closes the channel with its end.
  process.on('message', (message) => message === 'quit' && void quit());
  process.on('disconnect', () => void quit());
  process.on('uncaughtException', onFault);
  process.on('unhandledRejection', onFault);
  // The terminal may close before the program does.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined);

  return {
    /** Adds a step of quitting. Steps run one after another, the one added last first. */
    onQuit: (step: Step): void => void steps.push(step),
    /** Runs the steps and ends the process. Asked again, it changes nothing. */
    quit,
    /** Quits in the same way, and starts the program again in the same terminal. */
    relaunch: (): Promise<void> => (quitting ??= leave(0, () => startAgain(givenEnvironment))),
  };
}

/** The program that started this one may offer to start it again, so that it still belongs to the terminal. */
function startAgain(givenEnvironment: NodeJS.ProcessEnv): void {
  const code = Number(process.env.START_AGAIN_CODE);
  if (code) return exit(code);
  spawn(...withUsualRights(process.execPath, [...process.execArgv, ...process.argv.slice(1)]), {
    stdio: 'inherit',
    // The program may have taken secrets out of its environment, and needs them again.
    env: { ...givenEnvironment, ...process.env },
    // Windows ends any other child with its parent.
    detached: process.platform === 'win32',
  }).unref();
  exit(0);
}

/** Much more than a disk needs that answers. */
const SILENT_MS = 2000;

/** No process ends before its threads, and a drive that has gone silent keeps the one that asks it. */
function exit(exitCode: number): void {
  const until = performance.now() + SILENT_MS;
  const look = (): void => {
    if (!process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))) process.exit(exitCode);
    if (performance.now() < until) return;
    // Whoever started this process takes any other signal for a crash.
    process.removeAllListeners('SIGTERM').kill(process.pid, 'SIGTERM');
  };
  look();
  setInterval(look, 20);
}
