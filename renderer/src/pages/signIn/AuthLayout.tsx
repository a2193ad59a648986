import { useSyncExternalStore, type ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { isNativeMobile } from '#device/build';
import { isOwnWindow } from '#device/connection';
import { CaptionButtons, useWindowControls, windowUpTo } from '#kit';
import { BrandPanel } from './BrandPanel';

const STRIP_HEIGHT = '40px';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    height: '100%',
    overflow: 'hidden',
    backgroundColor: tokens.colorNeutralBackground1,
    // Keeps the full stop of an English sentence at its end where the page runs from right to left.
    '& :is(h1, p, button, .fui-MessageBarBody)': { unicodeBidi: 'plaintext' },
  },
  strip: { display: 'flex', flexShrink: 0, height: STRIP_HEIGHT, '& button': { height: STRIP_HEIGHT } },
  panels: {
    display: 'grid',
    gridTemplateColumns: '46% 54%',
    flexGrow: 1,
    minHeight: 0,
    [windowUpTo(899)]: { gridTemplateColumns: '100%' },
  },
  form: {
    position: 'relative',
    display: 'flex',
    minWidth: 0,
    overflowY: 'auto',
    padding: tokens.spacingHorizontalXXXL,
    [windowUpTo(480)]: { padding: `${tokens.spacingVerticalXXL} ${tokens.spacingHorizontalXL}` },
  },
  // The automatic margins centre the card, and give way when it is taller than the panel.
  card: {
    width: '100%',
    maxWidth: '420px',
    margin: 'auto',
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalXL,
  },
  // Unlike with a hidden one, the cursor stays where it is.
  unseen: { opacity: 0 },
  away: {
    position: 'absolute',
    inset: 0,
    display: 'grid',
    placeContent: 'center',
    cursor: 'pointer',
  },
  // Takes the click that brings the keyboard back, or that would press what lies below.
  back: { opacity: 0, visibility: 'hidden', transition: 'visibility 0s 300ms' },
  title: {
    margin: 0,
    textAlign: 'left',
    ...typographyStyles.title2,
    letterSpacing: '-0.01em',
  },
  subtitle: {
    margin: `${tokens.spacingVerticalSNudge} 0 0`,
    textAlign: 'left',
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.body1,
  },
  footer: {
    textAlign: 'center',
    unicodeBidi: 'plaintext',
    color: tokens.colorNeutralForeground2,
    ...typographyStyles.body1,
  },
});

function followKeyboard(listener: () => void): () => void {
  for (const type of ['focus', 'blur']) addEventListener(type, listener);
  return () => {
    for (const type of ['focus', 'blur']) removeEventListener(type, listener);
  };
}

/** The frame of every screen before signing in: the product at one side, the screen's card at the other. */
export function AuthLayout({ children }: { children: ReactNode }) {
  const styles = useStyles();
  const controls = useWindowControls();
  // Somebody could leave another window in front, and read there what is typed for this one.
  const hasKeyboard = useSyncExternalStore(followKeyboard, () => !isOwnWindow() || document.hasFocus());
  // No browser tells a page whether its window is a private one, so this always says what becomes of the shop there.
  const isInBrowser = !controls.isDesktopBuild && !isNativeMobile();
  return (
    <div className={styles.page}>
      {/* Otherwise the system's own title bar shows. */}
      {controls.isDesktopBuild && controls.isFullScreen && (
        <div className={styles.strip}>
          <CaptionButtons controls={controls} />
        </div>
      )}
      <div className={styles.panels}>
        <BrandPanel />
        <main className={styles.form}>
          <div className={mergeClasses(styles.card, !hasKeyboard && styles.unseen)}>
            {children}
            {isInBrowser && (
              <AuthFooter>
                Your shop is kept in this browser, on this computer. In a private window, it goes with the window.
              </AuthFooter>
            )}
          </div>
          <div
            className={mergeClasses(styles.away, hasKeyboard && styles.back)}
            onMouseDown={(event) => event.preventDefault()}
          >
            {!hasKeyboard && (
              <AuthHeader title="Click here to go on" subtitle="What you type now goes to another window." />
            )}
          </div>
        </main>
      </div>
    </div>
  );
}

export function AuthHeader({ title, subtitle }: { title: string; subtitle: string }) {
  const styles = useStyles();
  return (
    <header>
      <h1 className={styles.title}>{title}</h1>
      <p className={styles.subtitle}>{subtitle}</p>
    </header>
  );
}

/** The line under the form that leads to another screen. */
export function AuthFooter({ children }: { children: ReactNode }) {
  return <div className={useStyles().footer}>{children}</div>;
}
