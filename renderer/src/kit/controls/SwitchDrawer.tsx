/*
 * Draws a drawer at the end side of the window, and the lines that fill it: switches, links to
 * further screens, and the tips of both. Nothing here holds a setting or the current screen. Each
 * line reports through its callback, and the parent answers with new props: another `checked`, or
 * another title with other children. The drawer is open for as long as it is mounted, so a parent
 * closes it by no longer drawing it.
 */
import { useId, type ReactNode } from 'react';
import {
  Button,
  DrawerBody,
  DrawerFooter,
  DrawerHeader,
  DrawerHeaderTitle,
  OverlayDrawer,
  Switch,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { ArrowLeftRegular, DismissRegular, InfoRegular } from '@fluentui/react-icons';
import { FINISHES, ReturnFocus, useOpener } from '../dialogs/dialogFocus';
import { isSecondClick } from '../dialogs/secondClick';
import { Chevron } from './chevrons';
import { BARE_BUTTON } from '../theme/bareButton';
import { useBack } from '../window/backButton';
import { Tip } from './Tip';

const useStyles = makeStyles({
  drawer: { width: '410px', maxWidth: '100cqi' },
  title: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalXS },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalSNudge,
    minHeight: '44px',
    borderBottom: `1px solid ${tokens.colorNeutralStroke3}`,
  },
  indented: { paddingInlineStart: tokens.spacingHorizontalL },
  label: { cursor: 'pointer' },
  // It ends where the lines do, without the room that Fluent UI leaves around it.
  switch: {
    marginInlineStart: 'auto',
    marginInlineEnd: `calc(-1 * ${tokens.spacingHorizontalS})`,
    flexShrink: 0,
  },
  leading: { position: 'relative' },
  // All of the line can be pressed; only its tip lies above.
  link: {
    padding: 0,
    ...BARE_BUTTON,
    outlineStyle: 'none',
    '::after': {
      content: '""',
      position: 'absolute',
      insetBlock: 0,
      insetInline: `calc(-1 * ${tokens.spacingHorizontalS})`,
      borderRadius: tokens.borderRadiusMedium,
    },
    ':focus-visible::after': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-2px' },
  },
  forward: { display: 'inline-flex', marginInlineStart: 'auto' },
  tip: {
    position: 'relative',
    zIndex: 1,
    display: 'inline-flex',
    flexShrink: 0,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase400,
  },
});

interface SwitchDrawerProps {
  onClose: () => void;
  /**
   * Also the key of the drawer's body. Another title mounts the body afresh, so a new screen
   * doesn't take over the scroll position of the last one, and state inside `children` is lost.
   * Screens therefore need different titles, and a title mustn't change while its screen is in
   * use.
   */
  title: string;
  /** Leads back to the drawer's first screen, from any other. */
  onBack?: () => void;
  footer?: ReactNode;
  children: ReactNode;
}

/**
 * Settings at the window's side, over the page that they change. It doesn't fade out: the next key is meant for the page.
 */
export function SwitchDrawer({ onClose, title, onBack, footer, children }: SwitchDrawerProps) {
  const styles = useStyles();
  // Taken here and handed to `ReturnFocus` below, which is drawn inside the drawer and so goes
  // away together with it.
  const opener = useOpener(true);
  // One step back leads to the first screen where there is `onBack`, and closes the drawer where
  // there is none.
  useBack(onBack ?? onClose);
  const close = (
    <Button {...FINISHES} appearance="subtle" icon={<DismissRegular />} aria-label="Close" onClick={onClose} />
  );
  // `open` is fixed, so Fluent UI can only ask for the drawer to close, and `onClose` has to
  // unmount it. A request that comes from the second click of a double click is dropped, or the
  // double click that opened the drawer could close it again. The back button takes the focus when
  // it appears, as the link that led here has gone with the old screen.
  return (
    <OverlayDrawer
      position="end"
      className={styles.drawer}
      open
      onOpenChange={(event) => !isSecondClick(event) && onClose()}
    >
      <DrawerHeader>
        <DrawerHeaderTitle action={close} heading={{ className: styles.title }}>
          {onBack && (
            <Button autoFocus appearance="subtle" icon={<ArrowLeftRegular />} aria-label="Back" onClick={onBack} />
          )}
          {title}
        </DrawerHeaderTitle>
      </DrawerHeader>
      <DrawerBody key={title}>{children}</DrawerBody>
      {footer && <DrawerFooter>{footer}</DrawerFooter>}
      <ReturnFocus to={opener} />
    </OverlayDrawer>
  );
}

interface DrawerSwitchProps {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  tip?: ReactNode;
  indented?: boolean;
}

/** A line of the drawer. The switch takes effect at once. */
export function DrawerSwitch({ label, checked, onChange, tip, indented }: DrawerSwitchProps) {
  const styles = useStyles();
  // Ties the label to the switch, so that a click on the text turns the switch too. `useId` keeps
  // the ids of several lines apart.
  const id = useId();
  return (
    <div className={mergeClasses(styles.row, indented && styles.indented)}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <DrawerTip content={tip} />
      <Switch id={id} className={styles.switch} checked={checked} onChange={(_, data) => onChange(data.checked)} />
    </div>
  );
}

interface DrawerLinkProps {
  label: string;
  tip: ReactNode;
  onClick: () => void;
}

/** A line that leads to another screen of the drawer. */
export function DrawerLink({ label, tip, onClick }: DrawerLinkProps) {
  // `leading` makes the line the frame for the link's `::after`, which is stretched over all of it
  // and catches the clicks. Without that position the area would spread over some outer element.
  // The tip's `zIndex` lifts it above this area, so that it can still be pointed at.
  const styles = useStyles();
  return (
    <div className={mergeClasses(styles.row, styles.leading)}>
      <button autoFocus type="button" className={styles.link} onClick={onClick}>
        {label}
      </button>
      <DrawerTip content={tip} />
      <span className={styles.forward}>
        <Chevron />
      </span>
    </div>
  );
}

function DrawerTip({ content }: { content: ReactNode }) {
  const styles = useStyles();
  // Lines without a tip get no sign, and no empty stop for the Tab key. Where there is one,
  // `tabIndex` lets the keyboard reach the sign, as a plain span takes no focus.
  if (!content) return null;
  return (
    <Tip content={<>{content}</>} relationship="description">
      <span className={styles.tip} tabIndex={0}>
        <InfoRegular />
      </span>
    </Tip>
  );
}
