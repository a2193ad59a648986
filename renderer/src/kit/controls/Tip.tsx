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

/** A tip under the pointer or at the focus. It makes way for what a click opens, where Fluent UI's own would stay. */
export function Tip({ off = false, onlyUnderPointer = false, ...props }: TooltipProps & TipProps) {
  const styles = useStyles();
  const [isShown, setShown] = useState(false);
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
      onVisibleChange={(event, { visible }) => setShown(visible && !(onlyUnderPointer && event?.type === 'focus'))}
    />
  );
}
