/*
 * Lays out the page for changing many items at once: a bar to search and save, a bar to change
 * sale prices by a percentage, the reasons against saving, and the grid. The state and the actions
 * come from one hook, whose result is handed down whole to the bars and in parts to the grid. The
 * parts here keep no state of their own, so the search box and a scan in the grid set the same
 * search.
 */
import { Button, Field, ProgressBar, Text, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowSortRegular, CheckmarkRegular, SaveRegular } from '@fluentui/react-icons';
import { usePermissions } from '#data/rights/usePermissions';
import { useFirstItem } from '#forms/item/useFirstItem';
import { DecimalBox, Dropdown, NoticeBar, Page, TONES, ReasonButton, SearchBox } from '#kit';
import { Row } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import { BulkGrid } from './BulkGrid';
import type { Fault } from './bulkRows';
import { DIRECTIONS, useBulkUpdate, type BulkUpdating } from './useBulkUpdate';

const useStyles = makeStyles({
  search: { flex: '1 1 200px', maxWidth: '320px' },
  end: { marginInlineStart: 'auto' },
  saved: { display: 'inline-flex', alignItems: 'center', gap: tokens.spacingHorizontalXS, color: TONES.green },
  progress: { width: '120px' },
  direction: { minWidth: '110px' },
  // What is wrong with it stands at the end of the bar, where it moves nothing.
  percent: { gridAutoFlow: 'column', alignItems: 'center', columnGap: tokens.spacingHorizontalS },
  box: { width: '90px' },
  // Of a longer list the last line is cut in half, which shows that there is more.
  faults: {
    maxHeight: `calc(6.5 * ${tokens.lineHeightBase300})`,
    overflowY: 'auto',
    margin: 0,
    paddingInlineStart: tokens.spacingHorizontalL,
  },
  muted: { color: tokens.colorNeutralForeground3 },
});

/** Prices and stock of many items on one grid, saved together. */
export function BulkUpdate() {
  const bulk = useBulkUpdate();
  // `first` goes to the grid, which offers it while there are no items, and the form that belongs
  // to it is rendered at the end of the page.
  const { first, form } = useFirstItem();
  // The bars depend on the total and not on the rows found. Otherwise a search without a match
  // would take away the search box in which it has to be changed.
  return (
    <Page>
      {bulk.total > 0 && (
        <>
          <SaveBar bulk={bulk} />
          <AdjustBar bulk={bulk} />
        </>
      )}
      <Reasons intent="error" title="Nothing is saved yet" faults={bulk.faults} />
      <Reasons intent="warning" title="Changed in another window meanwhile" faults={bulk.overtaken} />
      <BulkGrid rows={bulk.visible} search={bulk.search} first={first} onSearch={bulk.setSearch} onType={bulk.type} />
      {form}
    </Page>
  );
}

/**
 * Saving isn't tied to the search box: the button calls the hook without arguments, so the hook
 * decides what is saved.
 */
function SaveBar({ bulk }: { bulk: BulkUpdating }) {
  const styles = useStyles();
  const { can } = usePermissions();
  const { search, visible, total, isSaving, isSaved } = bulk;
  // While it saves, the button is disabled but can keep the focus, so somebody at the keyboard
  // doesn't lose their place. `whyNot` is false for a role that may edit, and otherwise the reason
  // to show. The promise is dropped with `void`, so nothing here waits for the result; it comes
  // back through `isSaving`, `isSaved` and the faults.
  return (
    <Row wrap>
      <SearchBox
        className={styles.search}
        label="Search items"
        placeholder="Search items…"
        value={search}
        onType={bulk.setSearch}
      />
      <Text className={styles.muted}>
        {visible.length} of {total} items
      </Text>
      <Row className={styles.end}>
        {isSaved && (
          <Text className={styles.saved}>
            <CheckmarkRegular /> Changes saved
          </Text>
        )}
        {isSaving && <ProgressBar className={styles.progress} aria-label="Saving" />}
        <ReasonButton
          appearance="primary"
          icon={<SaveRegular />}
          disabledFocusable={isSaving}
          whyNot={!can('utilities', 'edit') && 'Your role may not update items in bulk. Ask the owner.'}
          onClick={() => void bulk.saveBulkChanges()}
        >
          {isSaving ? 'Saving…' : 'Save Changes'}
        </ReasonButton>
      </Row>
    </Row>
  );
}

/**
 * The button counts the rows that the search leaves, so with 12 of 200 items found it speaks of
 * 12. Enter in the box does the same as the button. What is wrong with the percentage comes from
 * the hook and stands beside the box.
 */
function AdjustBar({ bulk }: { bulk: BulkUpdating }) {
  const styles = useStyles();
  const { visible, direction, percent } = bulk;
  return (
    <Row wrap role="group" aria-label="Adjust sale price">
      <ArrowSortRegular />
      <Text>Adjust sale price</Text>
      <Dropdown
        className={styles.direction}
        aria-label="Direction"
        options={DIRECTIONS}
        value={direction}
        onChange={bulk.setDirection}
      />
      <Field className={styles.percent} validationMessage={bulk.percentProblem}>
        <Row>
          <DecimalBox
            className={styles.box}
            aria-label="Percentage"
            contentAfter="%"
            sign="%"
            value={percent}
            onType={bulk.setPercent}
            onEnter={bulk.applyBulkAdjust}
          />
          <Button onClick={bulk.applyBulkAdjust}>Apply to {counted(visible.length, 'item')}</Button>
        </Row>
      </Field>
    </Row>
  );
}

/**
 * One shape for both notices: faults that keep everything from being saved, and figures that were
 * overtaken from elsewhere.
 */
interface ReasonsProps {
  intent: 'error' | 'warning';
  title: string;
  faults: readonly Fault[];
}

/** Why figures aren't saved, or can't be. */
function Reasons({ intent, title, faults }: ReasonsProps) {
  const styles = useStyles();
  // Without faults there is no bar at all, so the page can render both notices unconditionally.
  if (faults.length === 0) return null;
  // An item can be listed more than once, for different figures, so its id alone wouldn't do as a
  // key. Id and reason together have to be unique.
  return (
    <NoticeBar intent={intent} title={title}>
      <ul className={styles.faults}>
        {faults.map(({ id, name, reason }) => (
          <li key={`${id} ${reason}`}>
            <bdi>{name}</bdi>: {reason}
          </li>
        ))}
      </ul>
    </NoticeBar>
  );
}
