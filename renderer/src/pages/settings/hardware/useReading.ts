import { useCallback, useEffect, useState } from 'react';

interface Reading<Value> {
  /** The last answer. A reading without one leaves it as it was. */
  value: Value | undefined;
  isLoading: boolean;
  refresh: () => void;
}

/** Reads when the view opens and at each refresh. A slow answer never covers a newer one. `read` must not fail. */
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
