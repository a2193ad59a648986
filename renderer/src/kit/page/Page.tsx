import type { ReactNode } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    boxSizing: 'border-box',
    width: '100%',
    height: '100%',
    minHeight: 0,
    // For parts that belong closer to what follows them.
    '--page-gap': tokens.spacingVerticalM,
  },
});

/**
 * A page that fills the content area: a column whose grid or list takes what the rest leaves, and scrolls by itself.
 */
export function Page({ children }: { children: ReactNode }) {
  return <div className={useStyles().page}>{children}</div>;
}
