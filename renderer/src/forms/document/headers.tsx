/*
 * Draws the bar over the document editor in two forms, a strip with a tab for each draft and a
 * phone bar with one title. Both read the drafts from the bill's shared state through `useBill`
 * and hold no copy, so a tab changes when the draft behind it does. Presses go the other way, to
 * the editor's own methods for adding, choosing and closing a tab. Leaving the whole editor is the
 * caller's affair and goes out through `onClose`.
 */
import { memo, useEffect, useId, useRef } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { SettingsButton, useMaySetUp } from '../bill/views/PartyAndPayment';
import { useBill } from '../bill/views/useBill';
import { BARE_BUTTON, LINE, ONE_LINE, useDiscardQuestion } from '#kit';
import type { Editor } from './core';

/**
 * Both headers take the same props, so one can stand in for the other as the screen's width
 * demands.
 */
interface HeaderProps {
  editor: Editor;
  onClose: () => void;
}

/**
 * Later classes win in `mergeClasses`, so `phone` and `active` must come after the class they
 * alter. The transparent top border of `tab` keeps its 2px free, and the active tab only colours
 * it instead of growing. `active` repeats its background under `:hover`, or the hover colour of
 * `tab` would show through. `minWidth: 0` lets a long name shrink inside its flex row.
 */
const useStyles = makeStyles({
  header: {
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    flexShrink: 0,
    gap: tokens.spacingHorizontalS,
    height: '40px',
    paddingInline: tokens.spacingHorizontalS,
    backgroundColor: tokens.colorNeutralBackground4,
  },
  phone: {
    height: '52px',
    paddingInlineStart: tokens.spacingHorizontalM,
    borderBottom: LINE,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  title: { flex: '1 1 0', fontSize: tokens.fontSizeBase400, fontWeight: tokens.fontWeightSemibold },
  oneLine: { minWidth: 0, ...ONE_LINE },
  run: {
    display: 'flex',
    alignItems: 'center',
    flex: '1 1 0',
    gap: tokens.spacingHorizontalXS,
    height: '100%',
    overflowX: 'auto',
    overflowY: 'hidden',
    scrollbarWidth: 'thin',
  },
  tabs: { display: 'flex', height: '100%' },
  tab: {
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    flexShrink: 0,
    minWidth: '120px',
    maxWidth: '220px',
    paddingInlineEnd: tokens.spacingHorizontalXS,
    borderTop: '2px solid transparent',
    color: tokens.colorNeutralForeground2,
    ':hover': { backgroundColor: tokens.colorNeutralBackground3 },
  },
  active: {
    borderTopColor: tokens.colorBrandStroke1,
    backgroundColor: tokens.colorNeutralBackground2,
    color: tokens.colorNeutralForeground1,
    fontWeight: tokens.fontWeightSemibold,
    ':hover': { backgroundColor: tokens.colorNeutralBackground2 },
  },
  name: {
    flexGrow: 1,
    height: '100%',
    paddingInline: `${tokens.spacingHorizontalM} ${tokens.spacingHorizontalSNudge}`,
    ...BARE_BUTTON,
    textAlign: 'left',
  },
  small: { flexShrink: 0, fontSize: tokens.fontSizeBase300 },
});

/** A tab for each draft, named after its party. */
export function TabStrip({ editor, onClose }: HeaderProps) {
  const styles = useStyles();
  const drafts = useBill((state) => state.drafts);
  const activeId = useBill(({ draft }) => draft.id);
  const { txnTitle } = editor.kind;
  // The tablist owns its tabs by id, since they are not its children. The same `prefix + id` must
  // go into `aria-owns` and to each tab as `elementId`, or the two lose each other.
  const prefix = useId();
  return (
    <header className={styles.header} data-tour="txn-tabs">
      <div className={styles.run}>
        {/* It may hold nothing but tabs, and each stands beside the button that closes it. */}
        <div role="tablist" aria-label="Open drafts" aria-owns={drafts.map(({ id }) => prefix + id).join(' ')} />
        <div className={styles.tabs}>
          {drafts.map(({ id, party }) => (
            <Tab
              key={id}
              elementId={prefix + id}
              editor={editor}
              id={id}
              name={party || txnTitle}
              isActive={id === activeId}
            />
          ))}
        </div>
        {editor.mayAdd() && (
          <Button appearance="subtle" icon={<AddRegular />} title={`New ${txnTitle}`} onClick={editor.addTab} />
        )}
      </div>
      <CloseButton onClose={onClose} />
    </header>
  );
}

/**
 * Plain strings and a boolean beside the editor, so that `memo` can compare them one by one.
 */
interface TabProps {
  elementId: string;
  editor: Editor;
  id: string;
  name: string;
  isActive: boolean;
}

/**
 * When another draft becomes active, `isActive` changes for two tabs only, and the rest are not
 * drawn again as long as `editor` stays the same object.
 */
const Tab = memo(function Tab({ elementId, editor, id, name, isActive }: TabProps) {
  const styles = useStyles();
  const tab = useRef<HTMLDivElement>(null);
  const { discard, question } = useDiscardQuestion();
  // Brings a tab into sight when it becomes active, also when it is first drawn that way, as a
  // newly added one may lie beyond the edge of the strip.
  useEffect(() => {
    if (isActive) tab.current?.scrollIntoView({ block: 'nearest', inline: 'center' });
  }, [isActive]);
  // The two buttons are siblings because a button may not hold another. `hasUnsaved` is asked at
  // the press and not while drawing, since typing in a draft need not draw its tab again.
  return (
    <div ref={tab} className={mergeClasses(styles.tab, isActive && styles.active)}>
      <button
        type="button"
        id={elementId}
        role="tab"
        aria-selected={isActive}
        className={mergeClasses(styles.name, styles.oneLine)}
        onClick={() => editor.chooseTab(id)}
      >
        {name}
      </button>
      <Button
        size="small"
        appearance="subtle"
        icon={<DismissRegular className={styles.small} />}
        aria-label="Close tab"
        onClick={() => discard(editor.hasUnsaved(id), () => editor.closeTab(id))}
      />
      {question}
    </div>
  );
});

/** On a phone there are no tabs. Only the active draft shows. */
export function PhoneHeader({ editor, onClose }: HeaderProps) {
  const styles = useStyles();
  const party = useBill(({ draft }) => draft.party);
  // `useMaySetUp` is a hook, though it stands in the markup. It has to run at every drawing, so it
  // can't move behind a condition.
  return (
    <header className={mergeClasses(styles.header, styles.phone)}>
      <span className={mergeClasses(styles.title, styles.oneLine)}>{party || editor.kind.txnTitle}</span>
      {useMaySetUp() && <SettingsButton />}
      <CloseButton onClose={onClose} />
    </header>
  );
}

/**
 * Asks nothing itself, unlike the button on a tab. Whatever must happen to open drafts first is up
 * to `onClose`.
 */
const CloseButton = ({ onClose }: Pick<HeaderProps, 'onClose'>) => (
  <Button appearance="subtle" icon={<DismissRegular />} title="Close" onClick={onClose} />
);
