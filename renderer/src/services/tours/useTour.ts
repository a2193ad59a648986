import { createContext, useContext, useEffect } from 'react';

/** The guided tour of the page on the screen. */
export interface TourContext {
  /** Plays the page's tour from its first step. */
  startTour(): void;
  /** Makes a screen play another tour than that of its page. The screen resets it when it closes. */
  setScreenKey?(key: string | undefined): void;
}

export const TourContext = createContext<TourContext>({ startTour: () => undefined });

export const useTour = (): TourContext => useContext(TourContext);

/** Makes this tour play instead of the page's own, for as long as the calling screen shows. */
export function useScreenTour(key: string): void {
  const { setScreenKey } = useTour();
  useEffect(() => {
    setScreenKey?.(key);
    return () => setScreenKey?.(undefined);
  }, [setScreenKey, key]);
}
