/*
 * Greets the user with a dialog shortly after mounting, unless local storage says they want no
 * more of it or session storage says this window has already shown it. The parent hears through
 * `onOver` in both cases: at once if the dialog is skipped, otherwise when it closes. Closing also
 * writes the marks that the next mount reads. A feedback form can follow; it stands beside the
 * dialog in the tree, not inside it, and so outlasts it.
 */
import { Button, Checkbox, Text, Title3, makeStyles, tokens } from '@fluentui/react-components';
import { ChatRegular, RocketRegular, ShieldCheckmarkRegular, SparkleRegular } from '@fluentui/react-icons';
import { useEffect, useRef, useState } from 'react';
import { PUT_AWAY } from '#data/onboarding/onboarding';
import { inStorage } from '#device/inStorage';
import { LINE, focusOn, DialogFrame, FeedbackDialog, windowUpTo } from '#kit';
import { createTicket } from '#services/support/tickets';

/**
 * Session storage survives a reload but not the end of the tab. The mark is written on closing, so
 * a reload while the dialog is still open shows it again.
 */
const SHOWN_KEY = 'tavo.betaNotice.shownThisSession';
const DELAY_MS = 700;

/**
 * The titles also serve as React keys in the list below, so no two may be the same.
 */
const HIGHLIGHTS = [
  { icon: <SparkleRegular />, title: 'Always improving', text: 'New features and fixes keep arriving.' },
  {
    icon: <ShieldCheckmarkRegular />,
    title: 'Mind your critical data',
    text: 'This is a beta build, so give important entries a second look before you base decisions on them.',
  },
  {
    icon: <ChatRegular />,
    title: 'Your feedback shapes it',
    text: 'Every message helps us to fix and improve faster.',
  },
];

/**
 * The surface has no padding, so that the header's gradient reaches its edges; header, body and
 * footer each bring their own. Under the `windowUpTo(640)` rule the width is the container's less
 * 32px, so 400px gives 368px. `maxWidth` has to go there too, or 460px would still cap the dialog
 * in a container wider than 492px.
 */
const useStyles = makeStyles({
  surface: {
    maxWidth: '460px',
    padding: 0,
    overflow: 'hidden auto',
    [windowUpTo(640)]: { width: 'calc(100cqi - 32px)', maxWidth: 'none' },
  },
  header: {
    display: 'grid',
    gridTemplateColumns: 'auto 1fr',
    columnGap: tokens.spacingHorizontalL,
    alignItems: 'center',
    padding: tokens.spacingHorizontalXXL,
    color: tokens.colorNeutralForegroundOnBrand,
    backgroundImage: `linear-gradient(135deg, ${tokens.colorBrandBackgroundStatic}, ${tokens.colorBrandBackground3Static})`,
  },
  tile: {
    display: 'grid',
    placeItems: 'center',
    width: '52px',
    height: '52px',
    borderRadius: tokens.borderRadiusXLarge,
    fontSize: tokens.fontSizeHero700,
    backgroundColor: 'rgb(255 255 255 / 0.16)',
  },
  headline: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: tokens.spacingHorizontalXS },
  title: { margin: 0 },
  pill: {
    padding: `0 ${tokens.spacingHorizontalS}`,
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: 'rgb(255 255 255 / 0.2)',
    fontSize: tokens.fontSizeBase100,
    lineHeight: '18px',
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '0.08em',
  },
  body: {
    display: 'grid',
    gap: tokens.spacingHorizontalL,
    padding: `${tokens.spacingVerticalXL} ${tokens.spacingHorizontalXXL}`,
  },
  highlight: { display: 'grid', gridTemplateColumns: '34px 1fr', gap: tokens.spacingHorizontalM, alignItems: 'start' },
  icon: {
    display: 'grid',
    placeItems: 'center',
    height: '34px',
    borderRadius: tokens.borderRadiusXLarge,
    fontSize: tokens.fontSizeBase400,
    color: tokens.colorBrandForeground2,
    backgroundColor: tokens.colorBrandBackground2,
  },
  text: { display: 'flex', flexDirection: 'column' },
  muted: { color: tokens.colorNeutralForeground3 },
  footer: {
    display: 'grid',
    gap: tokens.spacingHorizontalM,
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalXXL} ${tokens.spacingVerticalXL}`,
    borderTop: LINE,
  },
  buttons: {
    display: 'flex',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: tokens.spacingHorizontalS,
    '& button': { whiteSpace: 'nowrap' },
  },
});

/** Welcomes the user once per window, until they want no more of it. `onOver` is also called if it isn't shown. */
export function BetaNoticeDialog({ onOver }: { onOver: () => void }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const [neverAgain, setNeverAgain] = useState(false);
  const [isWriting, setIsWriting] = useState(false);

  // Points at the primary button, so that Enter closes the dialog as soon as it is open.
  const start = useRef<HTMLButtonElement>(null);
  // React runs the effects of descendants first, so within one commit this focus comes after the
  // dialog's own effects. On the first run `open` is false and nothing happens.
  useEffect(() => {
    // The dialog has just given it to the check box, where Enter does nothing.
    if (open) focusOn(start.current, { preventScroll: true });
  }, [open]);

  // Keeps the `onOver` of the first render. The effect below can then do without dependencies: a
  // parent that passes a new function on each render, as `MainApp` does, doesn't start the timer
  // again.
  const over = useRef(onOver);
  useEffect(() => {
    // Either mark alone is enough to skip the dialog. The parent must still be told, because
    // `MainApp` holds back its tours and the restore notice until then.
    if (localStorage.getItem(PUT_AWAY.betaNotice) === '1' || sessionStorage.getItem(SHOWN_KEY) === '1') {
      over.current();
      return undefined;
    }
    // If the component goes away within these 700 ms, the timer is cleared: no dialog opens, no
    // mark is written and `onOver` isn't called.
    const timer = setTimeout(() => setOpen(true), DELAY_MS);
    return () => clearTimeout(timer);
  }, []);

  // Both buttons and the dialog's own `onClose` end here, so a ticked box counts however the
  // dialog is closed. The session mark is written each time, the lasting one only with the box
  // ticked.
  const close = (): void => {
    sessionStorage.setItem(SHOWN_KEY, '1');
    if (neverAgain) inStorage((storage) => storage.setItem(PUT_AWAY.betaNotice, '1'));
    setOpen(false);
    onOver();
  };

  return (
    <>
      <DialogFrame open={open} onClose={close} aria-label="Welcome to TAVO beta" className={styles.surface}>
        <div className={styles.header}>
          <div className={styles.tile}>
            <RocketRegular />
          </div>
          <div className={styles.headline}>
            <span className={styles.pill}>BETA</span>
            <Title3 as="h2" className={styles.title}>
              Welcome to TAVO
            </Title3>
            <Text size={200}>You're among the first to run your business on our next-generation POS.</Text>
          </div>
        </div>
        <div className={styles.body}>
          <Text>
            TAVO is in active beta, and we're making it better every single day. Here's what that means for you:
          </Text>
          {HIGHLIGHTS.map(({ icon, title, text }) => (
            <div key={title} className={styles.highlight}>
              <div className={styles.icon}>{icon}</div>
              <div className={styles.text}>
                <Text weight="semibold">{title}</Text>
                <Text size={200} className={styles.muted}>
                  {text}
                </Text>
              </div>
            </div>
          ))}
        </div>
        <div className={styles.footer}>
          <Checkbox
            label="Don't show this again"
            checked={neverAgain}
            onChange={(_event, { checked }) => setNeverAgain(checked === true)}
          />
          <div className={styles.buttons}>
            <Button
              icon={<ChatRegular />}
              onClick={() => {
                // React batches the updates of one click, so the dialog closes and the form opens
                // in the same render. `onOver` has been called by then, so the parent must keep
                // this component mounted afterwards, or the form would vanish while somebody
                // writes.
                close();
                setIsWriting(true);
              }}
            >
              Share feedback
            </Button>
            <Button appearance="primary" onClick={close} ref={start}>
              Let's get started
            </Button>
          </div>
        </div>
      </DialogFrame>
      <FeedbackDialog open={isWriting} onOpenChange={setIsWriting} send={createTicket} />
    </>
  );
}
