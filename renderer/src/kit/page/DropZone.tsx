import type { ReactElement } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { Caption, Title } from './cards';
import { useFileDrop } from './useFileDrop';

const useStyles = makeStyles({
  zone: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: tokens.spacingVerticalS,
    padding: tokens.spacingHorizontalL,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusXLarge,
    textAlign: 'center',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  low: {
    flexFlow: 'row wrap',
    gap: tokens.spacingHorizontalM,
    paddingBlock: tokens.spacingVerticalS,
    textAlign: 'start',
  },
  texts: { flexGrow: 1, minWidth: 0 },
  // The button moves below where a phone has no room for all in one line.
  lowTexts: { flexBasis: '160px' },
  over: {
    backgroundColor: tokens.colorBrandBackground2,
    border: `${tokens.strokeWidthThick} dashed ${tokens.colorBrandStroke1}`,
  },
  icon: { display: 'flex', flexShrink: 0, color: tokens.colorBrandForeground1, fontSize: tokens.fontSizeHero800 },
  button: { flexShrink: 0 },
});

interface DropZoneProps {
  icon: ReactElement;
  title: string;
  hint: string;
  button: { label: string; icon: ReactElement };
  /** Whether a file was chosen already. The zone is flat then, to leave room for what comes next. */
  low: boolean;
  onDrop: (file: File) => void;
  /** Called on a click anywhere in the zone but on the button. */
  onBrowse: () => void;
  onButton: () => void;
  'data-tour'?: string;
}

/** Takes a file that is dropped on it, or lets the user look for one. */
export function DropZone({ icon, title, hint, button, low, onDrop, onBrowse, onButton, ...rest }: DropZoneProps) {
  const styles = useStyles();
  const { isOver, zone } = useFileDrop(onDrop);
  return (
    <div
      {...rest}
      className={mergeClasses(styles.zone, low && styles.low, isOver && styles.over)}
      onClick={onBrowse}
      {...zone}
    >
      <span className={styles.icon}>{icon}</span>
      <div className={mergeClasses(styles.texts, low && styles.lowTexts)}>
        <Title>{title}</Title>
        <Caption>{hint}</Caption>
      </div>
      <Button
        appearance={low ? 'secondary' : 'primary'}
        icon={button.icon}
        className={styles.button}
        onClick={(event) => {
          event.stopPropagation();
          onButton();
        }}
      >
        {button.label}
      </Button>
    </div>
  );
}
