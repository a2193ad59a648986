import { createContext, useContext, useEffect } from 'react';

/** The guided tour of the page on the screen. */
export interface TourContext {
  /** Plays the page's tour from its first step. */
  startTour(): void;
  /** Ends it. Marked as seen, it doesn't start by itself again. */
  endTour(markSeen: boolean): void;
  active: boolean;
  /** Whether tours start by themselves on pages that are new to the user. */
  autoOn?: boolean;
  setAuto?(on: boolean): void;
  /** Makes a screen play another tour than that of its page. The screen resets it when it closes. */
  setScreenKey?(key: string | undefined): void;
}

const nothing = (): void => undefined;

export const TourContext = createContext<TourContext>({ startTour: nothing, endTour: nothing, active: false });

export const useTour = (): TourContext => useContext(TourContext);

/** Makes this tour play instead of the page's own, for as long as the calling screen shows. */
export function useScreenTour(key: string): void {
  const { setScreenKey } = useTour();
  useEffect(() => {
    setScreenKey?.(key);
    return () => setScreenKey?.(undefined);
  }, [setScreenKey, key]);
}
