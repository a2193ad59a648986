import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Portal, makeStyles, tokens } from '@fluentui/react-components';
import { pageZoom, useBack } from '#kit';
import { isField, listenForKeyboardWedgeScans } from '../scanning';
import { anchorOf, scrollTargetIntoView } from './anchors';
import { placeTip, type TipGeometry } from './placement';
import type { TourStep } from './steps';
import { TourTip } from './TourTip';

interface TourPlayerProps {
  steps: readonly TourStep[];
  index: number;
  onGoTo: (index: number) => void;
  onEnd: () => void;
  /** Looks which controls the window shows now. Answers whether the steps changed with them. */
  refresh: () => boolean;
}

/** The height that a tip is assumed to have until it is drawn. */
const ASSUMED_TIP_HEIGHT = 210;
const SHADE = 'rgb(0 0 0 / 0.55)';

const useStyles = makeStyles({
  // Over the dialogs and the splash, beneath the notice of an update.
  place: { zIndex: 1_000_002 },
  catcher: { position: 'fixed', inset: 0 },
  dimmed: { backgroundColor: SHADE },
  spot: {
    position: 'fixed',
    boxSizing: 'border-box',
    border: `2px solid ${tokens.colorBrandStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
    boxShadow: `0 0 0 200vmax ${SHADE}`,
    pointerEvents: 'none',
    transitionProperty: 'left, top, width, height',
    transitionDuration: '0.32s',
    transitionTimingFunction: 'ease',
    '@media (prefers-reduced-motion: reduce)': { transitionDuration: '0s' },
  },
});

/** One step of a tour: its control lit in the dimmed window, and the tip beside it. */
export function TourPlayer({ steps, index, onGoTo, onEnd, refresh }: TourPlayerProps) {
  const styles = useStyles();
  const step = steps[index];
  useBack(onEnd);
  const tip = useRef<HTMLDivElement>(null);
  const tipHeight = useRef(ASSUMED_TIP_HEIGHT);
  const [geometry, setGeometry] = useState<TipGeometry>();

  const measure = useCallback(() => {
    if (step) setGeometry(geometryOf(step, tip.current?.offsetHeight ?? tipHeight.current));
  }, [step]);
  useEffect(() => {
    const frame = requestAnimationFrame(measure);
    return () => cancelAnimationFrame(frame);
  }, [measure]);
  useLayoutEffect(() => {
    const height = tip.current?.offsetHeight ?? tipHeight.current;
    if (Math.abs(height - tipHeight.current) <= 4) return;
    tipHeight.current = height;
    measure();
  });

  const followPage = useEffectEvent(() => refresh() || measure());
  const steer = useEffectEvent((key: TourKeyPress): void => {
    if (key === 'Escape') onEnd();
    else onGoTo(key === 'ArrowLeft' ? index - 1 : index + 1);
  });
  useEffect(() => {
    const follow = (): void => void followPage();
    window.addEventListener('resize', follow);
    window.addEventListener('scroll', follow, { capture: true });
    return () => {
      window.removeEventListener('resize', follow);
      window.removeEventListener('scroll', follow, { capture: true });
    };
  }, []);
  useEffect(() => listenForTourKeys(tip, (key) => steer(key)), []);

  if (!step || !geometry) return null;
  const { spot } = geometry;
  return (
    <Portal mountNode={{ className: styles.place }}>
      {/* The keyboard stays where it was, so that a scan still finds its way there. */}
      <div onMouseDown={(event) => event.preventDefault()}>
        <div className={spot ? styles.catcher : `${styles.catcher} ${styles.dimmed}`} onClick={onEnd} />
        {spot && <div className={styles.spot} style={{ ...spot }} />}
        <TourTip ref={tip} steps={steps} index={index} geometry={geometry} onGoTo={onGoTo} onEnd={onEnd} />
      </div>
    </Portal>
  );
}

function geometryOf(step: TourStep, tipHeight: number): TipGeometry {
  const zoom = pageZoom();
  const inner = { width: innerWidth / zoom, height: innerHeight / zoom };
  const anchor = anchorOf(step);
  if (!anchor) return placeTip(inner, tipHeight);
  scrollTargetIntoView(anchor);
  const { left, top, width, height } = anchor.getBoundingClientRect();
  const control = { left: left / zoom, top: top / zoom, width: width / zoom, height: height / zoom };
  return placeTip(inner, tipHeight, control, step.place);
}

const TOUR_KEYS = ['Escape', 'Enter', 'ArrowRight', 'ArrowLeft'] as const;
type TourKeyPress = (typeof TOUR_KEYS)[number];

/** Takes the keys that steer a tour from the page. The Enter at the end of a scanned code isn't one of them. */
function listenForTourKeys(tip: React.RefObject<Element | null>, onKey: (key: TourKeyPress) => void): () => void {
  let endsScan = false;
  const endScans = listenForKeyboardWedgeScans(() => (endsScan = true));
  const onKeyDown = (event: KeyboardEvent): void => {
    const wasScan = endsScan;
    endsScan = false;
    const isInTip = event.target instanceof Node && tip.current?.contains(event.target);
    if (wasScan) {
      if (isInTip) event.preventDefault();
      return;
    }
    const key = TOUR_KEYS.find((name) => name === event.key);
    if (!key || event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    // On a button of the tip that the keyboard reached, Enter presses that.
    if (key === 'Enter' && isInTip) return;
    // Whoever has typed something into a box goes on with it.
    if (key !== 'Escape' && isField(event.target) && event.target.value) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    onKey(key);
  };
  window.addEventListener('keydown', onKeyDown, { capture: true });
  return () => {
    endScans();
    window.removeEventListener('keydown', onKeyDown, { capture: true });
  };
}
