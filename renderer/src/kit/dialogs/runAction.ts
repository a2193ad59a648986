import { useCallback, useEffect, useRef, useState } from 'react';
import { notify, overhearToasts, type ToastMessage } from '../toasts/notify';

/**
 * The answer of an action to the dialog that started it. A thrown error keeps the dialog open and is shown as the
 * reason; so does `false`, with what the action itself told the user by a toast. Anything else is a success.
 */
export type ActionOutcome = void | boolean;

/**
 * The sentence to show for something that was thrown: its own, or another one when it has none. What a browser throws
 * itself is written for developers.
 */
export function reasonOf(thrown: unknown, otherwise = "That didn't work. Try again."): string {
  const text = thrown instanceof DOMException ? '' : thrown instanceof Error ? thrown.message : thrown;
  return (typeof text === 'string' && text.trim()) || otherwise;
}

/** Tells by a toast why something failed. `otherwise` stands in for a missing reason, or is a title above it. */
export function notifyFailure(thrown: unknown, otherwise?: string | { title: string }): void {
  const isTitled = typeof otherwise === 'object';
  const message = isTitled ? { ...otherwise, body: reasonOf(thrown) } : { title: reasonOf(thrown, otherwise) };
  notify({ ...message, intent: 'error' });
}

/** Waits for some work and answers whether it was done. If not, a toast says why, as `notifyFailure` has it. */
export const notifyWhenFailed = (work: Promise<unknown>, otherwise?: string | { title: string }): Promise<boolean> =>
  work.then(
    () => true,
    (thrown: unknown) => {
      notifyFailure(thrown, otherwise);
      return false;
    },
  );

/** Runs an action to its end. Never fails; the reason is missing when the action gave none. */
export async function attempt(action: () => unknown): Promise<{ done: boolean; reason?: string }> {
  let told: ToastMessage | undefined;
  const stop = overhearToasts((toast) => {
    if (toast.intent === 'error' || toast.intent === 'warning') told = toast;
  });
  try {
    return (await action()) === false ? { done: false, reason: told?.body || told?.title } : { done: true };
  } catch (thrown) {
    return { done: false, reason: reasonOf(thrown) };
  } finally {
    stop();
  }
}

export interface Action {
  busy: boolean;
  /** Why the last run failed, until the next one starts. */
  failure: string | undefined;
  /** Resolves to whether the action went well. */
  run: (action: () => unknown) => Promise<boolean>;
}

/**
 * Runs one action at a time and keeps whether it runs and why the last one failed. A failure that comes after the view
 * went away is told as a toast, so that it never passes unseen.
 */
export function useAction(): Action {
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  const running = useRef(false);
  const shown = useRef(false);

  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  const run = useCallback(async (action: () => unknown): Promise<boolean> => {
    if (running.current) return false;
    running.current = true;
    setBusy(true);
    setFailure(undefined);
    const { done, reason } = await attempt(action);
    running.current = false;
    setBusy(false);
    setFailure(reason);
    if (reason && !shown.current) notify({ title: reason, intent: 'error' });
    return done;
  }, []);

  return { busy, failure, run };
}
