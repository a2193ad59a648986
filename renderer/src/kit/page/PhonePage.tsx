import { useRef, type ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { IconButton } from '../controls/IconButton';
import { useToastsAbove } from '../toasts/toastPlace';

/** The space that a phone's list keeps under its last row, so that the add button never covers it. */
export const FAB_CLEARANCE = 88;

interface PhonePageProps {
  /** The page's main action, as a round button over its corner. It shows only with `onAdd`. */
  addLabel?: string;
  onAdd?: () => void;
  addTourAnchor?: string;
  /** Keeps the content off the edges, as cards need it. A list runs from edge to edge. */
  inset?: boolean;
  children: ReactNode;
}

/** The margin that the shell leaves around a page on a phone. */
const SHELL_INSET = 12;

const useStyles = makeStyles({
  page: {
    position: 'relative',
    display: 'flex',
    flexDirection: 'column',
    boxSizing: 'border-box',
    height: `calc(100% + ${2 * SHELL_INSET}px)`,
    margin: `-${SHELL_INSET}px`,
  },
  flush: { backgroundColor: tokens.colorNeutralBackground1 },
  inset: {
    gap: tokens.spacingVerticalM,
    padding: `${SHELL_INSET}px ${SHELL_INSET}px 0`,
    '--page-gap': tokens.spacingVerticalM,
  },
  add: {
    position: 'absolute',
    right: '18px',
    bottom: '18px',
    zIndex: 2,
    minWidth: '56px',
    height: '56px',
    boxShadow: tokens.shadow16,
  },
});

/** A list page on a phone: it fills the whole content area, with its add button floating over it. */
export function PhonePage({ addLabel = 'Add', onAdd, addTourAnchor, inset = false, children }: PhonePageProps) {
  const styles = useStyles();
  return (
    <div className={mergeClasses(styles.page, inset ? styles.inset : styles.flush)}>
      {children}
      {onAdd && <AddButton label={addLabel} tourAnchor={addTourAnchor} onClick={onAdd} />}
    </div>
  );
}

function AddButton({ label, tourAnchor, onClick }: { label: string; tourAnchor?: string; onClick: () => void }) {
  const button = useRef<HTMLButtonElement>(null);
  useToastsAbove(button);
  return (
    <IconButton
      ref={button}
      label={label}
      appearance="primary"
      shape="circular"
      size="large"
      className={useStyles().add}
      icon={<AddRegular />}
      data-tour={tourAnchor}
      onClick={onClick}
    />
  );
}
