import { useEffect, useState } from 'react';

/**
 * What `read` answers for a key, which the view shows once it is there. Undefined until then, without a key, and if the
 * read fails. With `everyMs` it is read again and again, and a read that fails leaves the last answer. `read` has to stay the
 * same function.
 */
export function useLoaded<Key, Answer>(
  key: Key | false | '' | null | undefined,
  read: (key: Key) => Promise<Answer>,
  everyMs?: number,
): Answer | undefined {
  const [loaded, setLoaded] = useState<{ key: Key; answer: Answer }>();
  useEffect(() => {
    if (!key) return undefined;
    let isCurrent = true;
    const look = (): void =>
      void read(key).then(
        (answer) => isCurrent && setLoaded({ key, answer }),
        () => undefined,
      );
    look();
    const timer = everyMs === undefined ? undefined : setInterval(look, everyMs);
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [key, read, everyMs]);
  return loaded && loaded.key === key ? loaded.answer : undefined;
}
