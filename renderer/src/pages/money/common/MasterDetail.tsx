import { Fragment, type ComponentProps, type ReactNode } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import {
  DetailHeader,
  EmptyState,
  FAB_CLEARANCE,
  ListDetailLayout,
  MasterListPane,
  MobileDetailOverlay,
  Page,
  PhonePage,
  SummaryCard,
  useResponsiveLayout,
  type PageMenuItem,
  Tip,
} from '#kit';
import { FIGURES_IN_PAIRS, figuresAlike } from '#kit/page/Figure';
import type { MasterList } from './useMasterList';

/** An action on the selected record: a button over its detail, or on a phone an entry of its menu. */
export interface RecordAction extends PageMenuItem {
  look: 'quiet' | 'primary' | 'icon';
  /** The button's text, where that is shorter than the label. */
  short?: string;
  /** The label when absent. A button that already shows this text has no tooltip. */
  tooltip?: string;
}

export interface Detail {
  title: string;
  /** Under the title on a phone. */
  subtitle: string;
  /** Beside the title in a wider window. */
  meta?: ReactNode;
  actions: readonly RecordAction[];
  /** The amounts get one size. A text, such as a long account number, doesn't make them smaller. */
  figures?: readonly { label: string; value: string; color?: string; isText?: boolean }[];
  body: ReactNode;
}

interface MasterDetailProps {
  list: Pick<MasterList<unknown>, 'pane' | 'isEmpty' | 'detailOpen' | 'closeDetail'>;
  pane: Pick<
    ComponentProps<typeof MasterListPane>,
    'searchPlaceholder' | 'emptyText' | 'first' | 'leftSort' | 'rightSort'
  >;
  /** Over the two panes. A phone has its floating button and the page menu instead. */
  header: ReactNode;
  attachedTop?: boolean;
  add: Pick<ComponentProps<typeof PhonePage>, 'addLabel' | 'onAdd'>;
  detail: Detail | undefined;
  /** Shown while none of the records is selected. */
  hint?: string;
}

const useStyles = makeStyles({
  inset: { flex: '1 1 0', minHeight: 0, padding: tokens.spacingHorizontalM },
  rest: { flex: '1 1 0', minHeight: '160px' },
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

/** A list beside the detail of its selected record. On a phone the detail opens over the list. */
export function MasterDetail({ list, pane, header, attachedTop, add, detail, hint }: MasterDetailProps) {
  if (useResponsiveLayout().layout === 'phone') {
    return (
      <PhonePage {...add} addTourAnchor="page-add">
        <MasterListPane {...list.pane} {...pane} noSelectedState rowInset={8} listBottomSpace={FAB_CLEARANCE} />
        {detail && list.detailOpen && (
          <MobileDetailOverlay
            title={detail.title}
            subtitle={detail.subtitle}
            menu={detail.actions}
            onBack={list.closeDetail}
          >
            <DetailBody {...detail} isPhone />
          </MobileDetailOverlay>
        )}
      </PhonePage>
    );
  }
  return (
    <Page>
      {header}
      <ListDetailLayout
        attachedTop={attachedTop}
        list={<MasterListPane {...list.pane} {...pane} />}
        detail={detail ? <DetailPane {...detail} /> : !list.isEmpty && hint && <EmptyState text={hint} />}
      />
    </Page>
  );
}

function DetailPane(detail: Detail) {
  const styles = useStyles();
  const { title, meta, actions } = detail;
  const buttons = actions.map((action, index) => (
    <Fragment key={action.key}>
      {index > 0 && actions[index - 1]?.look !== action.look && <span className={styles.divider} />}
      <ActionButton action={action} />
    </Fragment>
  ));
  return (
    <>
      <DetailHeader title={title} meta={meta} actions={buttons.length > 0 && buttons} />
      <div className={styles.inset}>
        <DetailBody {...detail} />
      </div>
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

function DetailBody({ figures, body, isPhone }: Detail & { isPhone?: boolean }) {
  const styles = useStyles();
  return (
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
      <div className={styles.rest}>{body}</div>
    </Page>
  );
}
