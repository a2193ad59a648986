import type { ReactNode } from 'react';
import { Button, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { useResponsiveLayout } from '../window/layout';
import { Page } from './Page';
import { PhonePage } from './PhonePage';
import { CARD } from '../theme/card';

interface SummaryListPageProps {
  /** At the start of the top row. A phone's top bar has the title already. */
  title?: string;
  /** In the title's place, on a phone too. */
  tabs?: ReactNode;
  /** Before the add button. On a phone they belong into the page menu. */
  extraActions?: ReactNode;
  /** The add button shows only with `onAdd`. */
  addLabel: string;
  onAdd?: () => void;
  addTourAnchor?: string;
  summary: ReactNode;
  /** The list with its toolbar. */
  children: ReactNode;
}

const useStyles = makeStyles({
  top: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, flexShrink: 0 },
  title: typographyStyles.subtitle2,
  actions: { display: 'flex', gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
  strip: { flexShrink: 0, overflowX: 'auto' },
  rest: { flex: '1 1 0', minHeight: '220px' },
  card: {
    flex: '1 1 0',
    minHeight: '220px',
    boxSizing: 'border-box',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    ...CARD,
  },
});

/** A page with one list under its `SummaryCard`, in the frame of a wide window or of a phone. */
export function SummaryListPage({
  title,
  tabs,
  extraActions,
  addLabel,
  onAdd,
  addTourAnchor = 'page-add',
  summary,
  children,
}: SummaryListPageProps) {
  const styles = useStyles();
  if (useResponsiveLayout().layout === 'phone') {
    return (
      <PhonePage inset addLabel={addLabel} onAdd={onAdd} addTourAnchor={addTourAnchor}>
        {tabs && <div className={styles.strip}>{tabs}</div>}
        {summary}
        <div className={styles.rest}>
          <Page>{children}</Page>
        </div>
      </PhonePage>
    );
  }
  return (
    <Page>
      {(title || tabs || onAdd) && (
        <div className={styles.top}>
          {tabs ?? <span className={styles.title}>{title}</span>}
          <div className={styles.actions}>
            {extraActions}
            {onAdd && (
              <Button appearance="primary" icon={<AddRegular />} data-tour={addTourAnchor} onClick={onAdd}>
                {addLabel}
              </Button>
            )}
          </div>
        </div>
      )}
      {summary}
      <div className={styles.card}>
        <Page>{children}</Page>
      </div>
    </Page>
  );
}
