/*
 * Covers the window with a fixed page: a header that stays in place and a body that scrolls under
 * it. It has no open flag, so it shows for as long as it is mounted. The header's button and
 * `useBack` share one `onBack`, and the element from `useOpener` goes to `ReturnFocus` at the end
 * of the page.
 */
import type { ReactNode } from 'react';
import { Button, makeStyles, mergeClasses, tokens, useModalAttributes } from '@fluentui/react-components';
import { ReturnFocus, isDialogOpen, useOpener } from '../dialogs/dialogFocus';
import type { PageMenuItem } from '../page/pageMenu';
import { ActionMenu } from '../controls/ActionMenu';
import { BackChevron } from '../controls/chevrons';
import { ImageThumbnail } from './ImageThumbnail';
import { ONE_LINE, WHOLE_NAME } from '../theme/oneLine';
import { useBack } from '../window/backButton';
import { LINE } from '../theme/card';

interface MobileDetailOverlayProps {
  title: string;
  subtitle?: string;
  image?: string | null;
  onBack: () => void;
  /**
   * When absent it becomes an empty list, and `ActionMenu` is still rendered with it.
   */
  menu?: readonly PageMenuItem[];
  menuLabel?: string;
  /** The content runs to the edges, as a grid does. */
  flushBody?: boolean;
  children?: ReactNode;
}

/**
 * The overlay pads the top for the screen's cut-outs and the body pads the bottom, inside its
 * scroll area, so the last line can be scrolled clear of them. `flush` drops the other padding but
 * keeps that bottom inset, and must be merged after `body` to win. `minWidth: 0` on the names lets
 * them shrink, so that a long one doesn't push the menu out.
 */
const useStyles = makeStyles({
  overlay: {
    position: 'fixed',
    inset: 0,
    zIndex: 1000,
    display: 'flex',
    flexDirection: 'column',
    paddingTop: 'env(safe-area-inset-top)',
    backgroundColor: tokens.colorNeutralBackground1,
  },
  header: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalSNudge,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalS}`,
    borderBottom: LINE,
  },
  names: { flex: '1 1 0', minWidth: 0 },
  line: ONE_LINE,
  title: {
    ...WHOLE_NAME,
    fontSize: tokens.fontSizeBase400,
    lineHeight: tokens.lineHeightBase400,
    fontWeight: tokens.fontWeightSemibold,
  },
  subtitle: {
    fontSize: tokens.fontSizeBase200,
    lineHeight: tokens.lineHeightBase200,
    color: tokens.colorNeutralForeground3,
  },
  body: {
    flex: '1 1 0',
    minHeight: 0,
    overflowY: 'auto',
    padding: tokens.spacingHorizontalM,
    paddingBottom: `calc(${tokens.spacingVerticalM} + env(safe-area-inset-bottom))`,
  },
  flush: { padding: 0, paddingBottom: 'env(safe-area-inset-bottom)' },
});

/** A phone's detail page over the whole window. It stays until its caller takes it away, as a rule from `onBack`. */
export function MobileDetailOverlay({
  title,
  subtitle,
  image,
  onBack,
  menu = [],
  menuLabel = 'Actions',
  flushBody = false,
  children,
}: MobileDetailOverlayProps) {
  const styles = useStyles();
  // Constant, as being mounted and being open are the same here.
  const opener = useOpener(true);
  // Both ways back end in the same handler, so the caller has one place to close the page.
  useBack(onBack);
  // The keyboard stays out of the page that it covers.
  const { modalAttributes } = useModalAttributes({ trapFocus: true, legacyTrapFocus: true });
  // The attributes belong on the outermost element, since the focus trap covers what lies inside
  // it. The back button takes the focus on mount, except while a dialog is open, which would
  // otherwise lose it.
  return (
    <section {...modalAttributes} className={styles.overlay} aria-label={title}>
      <header className={styles.header}>
        <Button
          autoFocus={!isDialogOpen()}
          appearance="subtle"
          icon={<BackChevron />}
          aria-label="Back"
          onClick={onBack}
        />
        {image && <ImageThumbnail src={image} name={title} />}
        <div className={styles.names}>
          <div className={styles.title}>{title}</div>
          {subtitle && <div className={mergeClasses(styles.line, styles.subtitle)}>{subtitle}</div>}
        </div>
        <ActionMenu items={menu} aria-label={menuLabel} />
      </header>
      <div className={mergeClasses(styles.body, flushBody && styles.flush)}>{children}</div>
      <ReturnFocus to={opener} />
    </section>
  );
}
