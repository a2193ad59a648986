import type { ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';

interface ListDetailLayoutProps {
  list: ReactNode;
  /** None while there is no record to show. The list then has the whole width. */
  detail: ReactNode;
  /** The list's width beside the detail, in pixels or as a CSS length. */
  listWidth?: number | string;
  /** Set when a `PageActionHeader` sits directly above. */
  attachedTop?: boolean;
}

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flex: '1 1 0',
    minHeight: 0,
    overflow: 'hidden',
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  attached: { borderStartStartRadius: 0, borderStartEndRadius: 0 },
  pane: { display: 'flex', flexDirection: 'column', minHeight: 0 },
  list: { flexShrink: 0, borderRight: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}` },
  whole: { flex: '1 1 0', minWidth: 0, overflowY: 'auto' },
});

/** In a narrow window names in the list give way, so that the detail can show its amounts. A wide one has room for both. */
const USUAL_WIDTH = 'clamp(260px, 40% - 194px, 560px)';

/** A list beside the detail of its selected record. A phone has no room for both. */
export function ListDetailLayout({
  list,
  detail,
  listWidth = USUAL_WIDTH,
  attachedTop = false,
}: ListDetailLayoutProps) {
  const styles = useStyles();
  return (
    <div className={mergeClasses(styles.panel, attachedTop && styles.attached)}>
      <div
        className={mergeClasses(styles.pane, detail ? styles.list : styles.whole)}
        style={detail ? { width: listWidth } : undefined}
      >
        {list}
      </div>
      {detail && <div className={mergeClasses(styles.pane, styles.whole)}>{detail}</div>}
    </div>
  );
}
