import { useCallback, useEffect, useState } from 'react';

export interface Reading<Value> {
  /** The last value that was read. A read without a result leaves it unchanged. */
  value: Value | undefined;
  isLoading: boolean;
  refresh: () => void;
}

/** Reads when the view opens and at each refresh. Only the newest answer counts. `read` must not reject. */
export function useReading<Value>(read: () => Promise<Value | void>): Reading<Value> {
  const [asked, setAsked] = useState(0);
  const [answer, setAnswer] = useState<{ to: number; value?: Value }>();
  useEffect(() => {
    let isCurrent = true;
    void read().then((value) => {
      if (isCurrent) setAnswer((before) => ({ to: asked, value: value ?? before?.value }));
    });
    return () => {
      isCurrent = false;
    };
  }, [read, asked]);
  const refresh = useCallback(() => setAsked((count) => count + 1), []);
  return { value: answer?.value, isLoading: answer?.to !== asked, refresh };
}
