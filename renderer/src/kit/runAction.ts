import { useCallback, useEffect, useRef, useState } from 'react';
import { notify } from './toasts';

/**
 * What an action tells the dialog that started it. A thrown error is shown as the reason and keeps the dialog open; so
 * does `false`, for an action that has already said what is wrong. Anything else is a success.
 */
export type ActionOutcome = void | boolean;

/** The sentence to show for something that was thrown. */
export function reasonOf(thrown: unknown): string {
  const text = thrown instanceof Error ? thrown.message : typeof thrown === 'string' ? thrown : '';
  return text.trim() || "That didn't work. Try again.";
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
    try {
      return (await action()) !== false;
    } catch (thrown) {
      if (shown.current) setFailure(reasonOf(thrown));
      else notify({ title: reasonOf(thrown), intent: 'error' });
      return false;
    } finally {
      running.current = false;
      setBusy(false);
    }
  }, []);

  return { busy, failure, run };
}
