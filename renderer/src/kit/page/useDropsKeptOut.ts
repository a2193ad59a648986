import { useEffect } from 'react';

/** For a page that takes files: the browser would open a dropped one in the program's place, also one that misses the zone. */
export function useDropsKeptOut(): void {
  useEffect(() => {
    const keepOut = (event: Event): void => event.preventDefault();
    window.addEventListener('dragover', keepOut);
    window.addEventListener('drop', keepOut);
    return () => {
      window.removeEventListener('dragover', keepOut);
      window.removeEventListener('drop', keepOut);
    };
  }, []);
}
