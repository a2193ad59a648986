import type { ReactNode } from 'react';
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { useResponsiveLayout } from '../window/layout';
import { CARD, LINE } from '../theme/card';

interface ListDetailLayoutProps {
  list: ReactNode;
  /** None while there is no record to show. The list then has the whole width. */
  detail: ReactNode;
  /** On a phone, whether the detail shows in place of the list. */
  detailOpen?: boolean;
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
    ...CARD,
  },
  attached: { borderStartStartRadius: 0, borderStartEndRadius: 0 },
  pane: { display: 'flex', flexDirection: 'column', minHeight: 0 },
  list: { flexShrink: 0, borderRight: LINE },
  whole: { flex: '1 1 0', minWidth: 0, overflowY: 'auto' },
});

/** In a narrow window names in the list give way, so that the detail can show its amounts. A wide one has room for both. */
const USUAL_WIDTH = 'clamp(260px, 40% - 194px, 560px)';

/** A list beside the detail of its selected record. A phone shows one of the two. */
export function ListDetailLayout({
  list,
  detail,
  detailOpen = false,
  listWidth = USUAL_WIDTH,
  attachedTop = false,
}: ListDetailLayoutProps) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const panel = mergeClasses(styles.panel, attachedTop && styles.attached);
  if (layout === 'phone') {
    return (
      <div className={panel}>
        <div className={mergeClasses(styles.pane, styles.whole)}>{detailOpen ? detail : list}</div>
      </div>
    );
  }
  return (
    <div className={panel}>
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
