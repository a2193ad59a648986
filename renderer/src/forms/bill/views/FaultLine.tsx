import { useLayoutEffect, useState } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { ErrorCircle12Filled } from '@fluentui/react-icons';
import type { BillFault, RowFault } from '../faults';
import { useBill } from './useBill';

const useStyles = makeStyles({
  // Begins or ends level with the text in the boxes above it.
  line: {
    display: 'flex',
    gap: tokens.spacingHorizontalXS,
    paddingInline: tokens.spacingHorizontalM,
    color: tokens.colorStatusDangerForeground1,
    fontSize: tokens.fontSizeBase200,
    lineHeight: tokens.lineHeightBase200,
    overflowWrap: 'anywhere',
  },
  mark: { flexShrink: 0, marginTop: tokens.spacingVerticalXXS },
});

/** The id of the line that says what is wrong in a row. */
export const faultLineId = ({ rowKey }: RowFault): string => `fault-${rowKey}`;

/** Says what is wrong in a row of the bill. The row has this line only meanwhile, so that it hides no figure. */
export function FaultLine({ fault }: { fault: RowFault }) {
  const styles = useStyles();
  return (
    <div id={faultLineId(fault)} role="alert" className={styles.line}>
      <ErrorCircle12Filled className={styles.mark} />
      {fault.message}
    </div>
  );
}

/**
 * The bill's fault, for its rows. An item that was typed in full is found when its box loses the focus, which a press on
 * a button of another row does. The rows move back only after that button has got its click.
 */
export function useFaultUntilRelease(): BillFault | null {
  const fault = useBill((state) => state.fault);
  const [shown, show] = useState(fault);
  if (fault && fault !== shown) show(fault);
  useLayoutEffect(() => {
    if (fault) return undefined;
    const drop = (): void => show(null);
    if (!document.querySelector(':active')) return drop();
    const dropAfterClick = (): void => void setTimeout(drop);
    const ends = ['pointerup', 'pointercancel'];
    ends.forEach((end) => window.addEventListener(end, dropAfterClick));
    return () => ends.forEach((end) => window.removeEventListener(end, dropAfterClick));
  }, [fault]);
  return fault ?? shown;
}
