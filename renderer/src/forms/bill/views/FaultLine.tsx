import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { DiamondDismiss12Filled } from '@fluentui/react-icons';
import { windowUpTo } from '#kit';
import type { BillFault } from '../faults';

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
    // Above the toasts, which on a phone lie over the rows.
    [windowUpTo(767)]: { scrollMarginBottom: '160px' },
  },
  mark: { flexShrink: 0, marginTop: tokens.spacingVerticalXXS },
});

/** The id of the line that says what is wrong in a row, or on a phone with another field. */
export const faultLineId = (fault: BillFault): string => `fault-${'rowKey' in fault ? fault.rowKey : fault.field}`;

/** Says what is wrong with a row or field of the bill. The line is there only meanwhile, so that it hides no figure. */
export function FaultLine({ fault, className }: { fault: BillFault; className?: string }) {
  const styles = useStyles();
  return (
    <div id={faultLineId(fault)} role="alert" className={mergeClasses(styles.line, className)}>
      <DiamondDismiss12Filled className={styles.mark} />
      {fault.message}
    </div>
  );
}
