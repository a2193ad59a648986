import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, SubtractRegular } from '@fluentui/react-icons';
import { LINE, PlainDialog, WINDOW_HEIGHT, type DialogState } from '#kit';
import { Row } from '#kit/page/cards';
import { wholeRs } from './amounts';
import type { DashboardWidget } from './widgets';

interface AddWidgetDialogProps extends DialogState {
  /** The widgets that the user's role may see. */
  offered: readonly DashboardWidget[];
  /** The widgets that the pane shows. */
  added: readonly DashboardWidget[];
  onToggle: (widget: DashboardWidget) => void;
}

const useStyles = makeStyles({
  list: {
    maxHeight: `calc(${WINDOW_HEIGHT} - 220px)`,
    margin: 0,
    padding: 0,
    overflowY: 'auto',
    listStyleType: 'none',
  },
  widget: {
    justifyContent: 'space-between',
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXS}`,
    borderBottom: LINE,
  },
  value: { fontWeight: tokens.fontWeightSemibold },
});

/** All figures, each to be put into the pane or taken out of it at once. */
export function AddWidgetDialog({ open, onOpenChange, offered, added, onToggle }: AddWidgetDialogProps) {
  const done = (
    <Button appearance="primary" onClick={() => onOpenChange(false)}>
      Done
    </Button>
  );
  return (
    <PlainDialog open={open} onOpenChange={onOpenChange} title="Add Widget of Your Choice" actions={done}>
      <WidgetChoice offered={offered} added={added} onToggle={onToggle} />
    </PlainDialog>
  );
}

/** A component of its own, so that no figures are computed while the dialog is closed. */
function WidgetChoice({ offered, added, onToggle }: Pick<AddWidgetDialogProps, 'offered' | 'added' | 'onToggle'>) {
  const styles = useStyles();
  return (
    <ul className={styles.list}>
      {offered.map((widget) => {
        const isAdded = added.includes(widget);
        return (
          <li key={widget.key}>
            <Row className={styles.widget}>
              <div>
                {widget.label}
                <div className={styles.value}>{wholeRs(widget.figure())}</div>
              </div>
              <Button
                appearance={isAdded ? 'secondary' : 'primary'}
                icon={isAdded ? <SubtractRegular /> : <AddRegular />}
                onClick={() => onToggle(widget)}
              >
                {isAdded ? 'Remove' : 'Add'}
              </Button>
            </Row>
          </li>
        );
      })}
    </ul>
  );
}
