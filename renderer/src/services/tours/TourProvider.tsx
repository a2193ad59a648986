import { useCallback, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { getSettings, setSettings, useSettings } from '#data/settings/settingsStore';
import { visibleSteps } from './anchors';
import { markTourStepDone } from './progress';
import type { TourStep } from './steps';
import { stepsFor, tourKeyFor } from './tourKeys';
import { TourPlayer } from './TourPlayer';
import { TourContext } from './useTour';

interface TourProviderProps {
  /** The page on the screen. */
  activeKey: string;
  /** Holds tours back that would begin by themselves. */
  readyToLaunch?: boolean;
  children: ReactNode;
}

/** The time to look at a new page before its tour begins. */
const START_MS = 700;

/** A tour on the screen, with those of its steps that the page has controls for. */
interface Playing {
  steps: readonly TourStep[];
  index: number;
}

/** Plays the guided tours of the pages in it: when the user asks for one, and once by itself on each new page. */
export function TourProvider({ activeKey, readyToLaunch = true, children }: TourProviderProps) {
  const [screenKey, setScreenKey] = useState<string>();
  const [playing, setPlaying] = useState<Playing>();
  const key = screenKey ?? activeKey;
  const tourKey = tourKeyFor(key);
  const autoOn = useSettings().tour.auto;

  const pendingStart = useRef<ReturnType<typeof setTimeout>>(undefined);
  const startTour = useCallback(() => {
    clearTimeout(pendingStart.current);
    const steps = visibleSteps(stepsFor(key));
    if (steps.length > 0) setPlaying({ steps, index: 0 });
  }, [key]);

  const endTour = useCallback(
    (markSeen: boolean) => {
      if (markSeen) setSettings({ tour: { seen: { ...getSettings().tour.seen, [tourKey]: true } } });
      setPlaying(undefined);
    },
    [tourKey],
  );

  // When another screen opens during a tour, the tour ends. It starts again at another visit.
  useEffect(() => () => setPlaying(undefined), [key]);

  const isPlaying = useRef(false);
  const lastConsidered = useRef<string>(undefined);
  useEffect(() => {
    if (!readyToLaunch || tourKey === lastConsidered.current) return undefined;
    lastConsidered.current = tourKey;
    // A user who leaves a page during its tour is busy, so the next page doesn't start one.
    if (isPlaying.current) return undefined;
    // A user who already fills in the page needs no guide, and would go on typing into the tip.
    let isFillingIn = false;
    const noteTyping = ({ target }: Event): void => {
      isFillingIn ||= target instanceof Element && !target.closest('[aria-modal=true]');
    };
    window.addEventListener('input', noteTyping);
    const launch = (): void => {
      const { auto, seen } = getSettings().tour;
      if (!auto || seen[tourKey] || isPlaying.current || isFillingIn) return;
      if (isPageLoading() || isPageCovered()) wait();
      else startTour();
    };
    const wait = (): void => void (pendingStart.current = setTimeout(launch, START_MS));
    wait();
    return () => {
      clearTimeout(pendingStart.current);
      window.removeEventListener('input', noteTyping);
    };
  }, [tourKey, readyToLaunch, startTour]);
  useEffect(() => {
    isPlaying.current = playing !== undefined;
  }, [playing]);

  const goTo = (index: number): void => {
    if (!playing || index < 0) return;
    markTourStepDone(tourKey, playing.index, playing.steps.length);
    if (index >= playing.steps.length) endTour(true);
    else setPlaying({ ...playing, index });
  };

  /** Returns whether the page now shows other controls than when the tour began. The tour then goes on with those. */
  const refresh = (): boolean => {
    const steps = visibleSteps(stepsFor(key));
    if (!playing || steps.length === playing.steps.length) return false;
    setPlaying({ steps, index: Math.max(0, Math.min(playing.index, steps.length - 1)) });
    return true;
  };

  const active = playing !== undefined;
  // What the page asks meanwhile, such as which item was meant, would lie under the tip.
  useEffect(() => {
    if (!active) return undefined;
    const dialogs = new MutationObserver(() => isPageCovered() && setPlaying(undefined));
    dialogs.observe(document.body, { childList: true, subtree: true });
    return () => dialogs.disconnect();
  }, [active]);
  const context = useMemo(
    () => ({ startTour, endTour, active, autoOn, setAuto, setScreenKey }),
    [startTour, endTour, active, autoOn],
  );
  return (
    <TourContext value={context}>
      {children}
      {playing && <TourPlayer {...playing} onGoTo={goTo} onEnd={() => endTour(true)} refresh={refresh} />}
    </TourContext>
  );
}

const setAuto = (auto: boolean): void => setSettings({ tour: { auto } });

/** Whether the page's own controls have yet to come. */
const isPageLoading = (): boolean => document.querySelector('[aria-busy=true]') !== null;

/** Whether a dialog lies over what the tour is about. A whole screen that opens as a dialog has a tour of its own. */
const isPageCovered = (): boolean =>
  [...document.querySelectorAll('[aria-modal=true]')].some((dialog) => !dialog.querySelector('[data-tour]'));
