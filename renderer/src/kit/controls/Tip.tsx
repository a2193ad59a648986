import { useEffect, useState } from 'react';
import { Tooltip, makeStyles, type TooltipProps } from '@fluentui/react-components';

interface TipProps {
  off?: boolean;
  /** It doesn't show at the focus, and goes at the next key: for a box that is typed in all day. */
  onlyUnderPointer?: boolean;
}

const useStyles = makeStyles({
  // A tip often lies over the neighbour of its control. A click there is meant for the neighbour.
  place: { pointerEvents: 'none' },
});

/** A tip at the pointer or the focus. Unlike Fluent UI's own, it makes way for what a click opens. */
export function Tip({ off = false, onlyUnderPointer = false, ...props }: TooltipProps & TipProps) {
  const styles = useStyles();
  const [isShown, setShown] = useState(false);
  useEffect(notePresses, []);
  useEffect(() => {
    if (!isShown) return;
    const hide = (): void => setShown(false);
    const endings = onlyUnderPointer ? ['pointerdown', 'keydown'] : ['pointerdown'];
    for (const ending of endings) document.addEventListener(ending, hide, true);
    return () => endings.forEach((ending) => document.removeEventListener(ending, hide, true));
  }, [isShown, onlyUnderPointer]);
  return (
    <Tooltip
      withArrow
      mountNode={{ className: styles.place }}
      {...props}
      visible={isShown && !off}
      onVisibleChange={(event, { visible }) => setShown(visible && !!event && isAsked(event, onlyUnderPointer))}
    />
  );
}

/** When the pointer last pressed anything, on the clock of the events. */
let pressedAt = 0;
let isNoting = false;

function notePresses(): void {
  if (isNoting) return;
  isNoting = true;
  document.addEventListener('pointerdown', ({ timeStamp }) => (pressedAt = timeStamp), true);
}

/**
 * A press gives a button the focus, and may come before the tip: nobody asks for one then. What does nothing by itself, such as a
 * notice or a button that is off, is pressed for its tip. A finger has no other way to it.
 */
function isAsked({ type, target, timeStamp }: Asking, onlyUnderPointer: boolean): boolean {
  if (type !== 'focus') return timeStamp > pressedAt;
  return (
    !onlyUnderPointer &&
    target instanceof Element &&
    target.matches(':focus-visible, :not(button), [aria-disabled=true]')
  );
}
type Asking = Pick<Event, 'type' | 'target' | 'timeStamp'>;
