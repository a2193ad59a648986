/*
 * Lays out a centred card with an icon, a heading, a text and up to two buttons. It keeps no state
 * and decides nothing: the history gate, the page boundary and the notices for locked or
 * unfinished pages hand in what it shows. The caller's own button comes first, and the one to the
 * home page follows only when a way to navigate is given.
 */
import { Button, Card, Text, Subtitle1, makeStyles, tokens } from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import type { Navigate } from '#data/navigation/nav';

/**
 * The page fills at least the height of its parent, so that the card is centred in it. With
 * border-box the padding counts within that height; otherwise it would add to it and cause
 * scrolling.
 */
const useStyles = makeStyles({
  page: {
    display: 'grid',
    placeItems: 'center',
    boxSizing: 'border-box',
    minHeight: '100%',
    padding: tokens.spacingHorizontalL,
  },
  card: {
    width: '100%',
    maxWidth: '460px',
    boxSizing: 'border-box',
    alignItems: 'center',
    gap: tokens.spacingHorizontalM,
    padding: `${tokens.spacingVerticalXXXL} ${tokens.spacingHorizontalXXL}`,
    textAlign: 'center',
  },
  badge: {
    display: 'grid',
    placeItems: 'center',
    width: '56px',
    height: '56px',
    borderRadius: '50%',
    fontSize: tokens.fontSizeBase600,
    color: tokens.colorBrandForeground2,
    backgroundColor: tokens.colorBrandBackground2,
  },
  title: { margin: 0 },
  text: { color: tokens.colorNeutralForeground3 },
  button: { marginTop: tokens.spacingVerticalS },
});

interface NoticeCardProps {
  icon: ReactElement;
  title: ReactNode;
  /**
   * Goes into one text element whose direction follows its content, so a message in a
   * right-to-left script reads correctly.
   */
  children: ReactNode;
  /** Opens the home page. Without it the card has no button for that. */
  onNavigate?: Navigate;
  /** Another button, such as one that tries again. */
  action?: ReactElement;
}

/** Shown instead of a page that can't be shown. */
export function NoticeCard({ icon, title, children, onNavigate, action }: NoticeCardProps) {
  const styles = useStyles();
  return (
    <div className={styles.page}>
      <Card className={styles.card}>
        <div className={styles.badge}>{icon}</div>
        <Subtitle1 as="h1" align="center" className={styles.title}>
          {title}
        </Subtitle1>
        <Text align="center" dir="auto" className={styles.text}>
          {children}
        </Text>
        {action}
        {onNavigate && (
          <Button appearance="primary" className={styles.button} onClick={() => onNavigate('home', 'Home')}>
            Go to Home
          </Button>
        )}
      </Card>
    </div>
  );
}
