import { Fragment, type ReactNode } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import {
  DetailHeader,
  MobileDetailOverlay,
  Page,
  SummaryCard,
  Tip,
  useResponsiveLayout,
  type PageMenuItem,
} from '#kit';
import { FIGURES_IN_PAIRS, figuresAlike } from '#kit/page/Figure';

/** An action on the selected record: a button over its detail, or on a phone an entry of its menu. */
export interface RecordAction extends PageMenuItem {
  look: 'quiet' | 'primary' | 'icon';
  /** A line parts the groups. Without one, the actions of a look are a group. */
  group?: string;
  /** The button's text, where that is shorter than the label. */
  short?: string;
  /** The label when absent. A button that already shows this text has no tooltip. */
  tooltip?: string;
}

export interface RecordDetailProps {
  title: string;
  image?: string | null;
  /** Under the title on a phone. */
  subtitle?: string;
  /** Beside the title in a wider window. */
  meta?: ReactNode;
  actions: readonly RecordAction[];
  /** What a phone calls the menu of the actions. */
  menuLabel?: string;
  /** The amounts get one size. A text, such as a long account number, doesn't make them smaller. */
  figures?: readonly { label: string; value: string; color?: string; isText?: boolean }[];
  /** Leaves a phone's detail for the list. */
  onBack: () => void;
  children: ReactNode;
}

const useStyles = makeStyles({
  inset: { flex: '1 1 0', minHeight: 0, padding: tokens.spacingHorizontalM },
  rest: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    flex: '1 1 0',
    minHeight: '160px',
  },
  divider: { width: '1px', height: '18px', backgroundColor: tokens.colorNeutralStroke2 },
  figures: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalM,
    flexShrink: 0,
    '& > *': { display: 'grid', flex: '1 1 130px', minWidth: 0 },
  },
  inPairs: FIGURES_IN_PAIRS,
});

const groupOf = ({ group, look }: RecordAction): string => group ?? look;

/** A record's name, actions and figures over its lists: a pane beside the master list, or a page of its own on a phone. */
export function RecordDetail({
  title,
  image,
  subtitle,
  meta,
  actions,
  menuLabel,
  figures,
  onBack,
  children,
}: RecordDetailProps) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const body = (
    <Page>
      {figures && (
        <div
          className={mergeClasses(styles.figures, isPhone && styles.inPairs)}
          style={figuresAlike(figures.flatMap(({ value, isText }) => (isText ? [] : value)))}
        >
          {figures.map(({ label, value, color }) => (
            <div key={label} role="group" aria-label={label}>
              <SummaryCard label={label} value={value} valueColor={color} />
            </div>
          ))}
        </div>
      )}
      <div className={styles.rest}>{children}</div>
    </Page>
  );
  if (isPhone) {
    return <MobileDetailOverlay {...{ title, subtitle, image, menuLabel, onBack }} menu={actions} children={body} />;
  }
  const buttons = actions.map((action, place) => {
    const before = actions[place - 1];
    return (
      <Fragment key={action.key}>
        {before && groupOf(before) !== groupOf(action) && <span className={styles.divider} />}
        <ActionButton action={action} />
      </Fragment>
    );
  });
  return (
    <>
      <DetailHeader title={title} image={image} meta={meta} actions={buttons.length > 0 && buttons} />
      <div className={styles.inset}>{body}</div>
    </>
  );
}

function ActionButton({ action }: { action: RecordAction }) {
  const { label, short = label, tooltip = label, look, icon, color, onClick } = action;
  const text = look === 'icon' ? undefined : short;
  const button = (
    <Button
      size="small"
      appearance={look === 'primary' ? 'primary' : 'subtle'}
      icon={{ children: icon, style: { color } }}
      onClick={onClick}
    >
      {text}
    </Button>
  );
  if (text === tooltip) return button;
  return (
    <Tip content={tooltip} relationship="label">
      {button}
    </Tip>
  );
}
