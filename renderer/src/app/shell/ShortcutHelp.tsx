/*
 * Lists the keyboard shortcuts in a dialog, one section per shortcut group. The bindings pass two
 * filters: the first applies to the whole list and looks at the key and the user's rights, the
 * second picks a group's categories and, at the till, drops what has no handler at the moment.
 * Groups with the `sale` category also get rows that skip both filters, because they come from a
 * constant or directly from `keyOf`.
 */
import { Button, Caption1, Subtitle2, makeStyles, tokens } from '@fluentui/react-components';
import { usePermissions } from '#data/rights/usePermissions';
import { FINISHES, PlainDialog, type DialogState } from '#kit';
import { KeyCap } from '#services/shortcuts/KeyCap';
import { SHORTCUT_GROUPS } from '#services/shortcuts/groups';
import { isHandled, keyOf } from '#services/shortcuts/shortcutClient';
import { useHandledShortcut, useShortcutBindings } from '#services/shortcuts/useShortcuts';
import { displayAccelerator } from '#shared/shortcuts/accelerator';

/**
 * `columns` allows at most two columns of at least 300 pixels each. With a gap of 32 pixels that
 * takes 300 + 32 + 300 = 632 pixels, and a narrower dialog falls back to one column. `breakInside`
 * keeps a group from being split between the two.
 */
const useStyles = makeStyles({
  groups: { columns: '300px 2', columnGap: tokens.spacingHorizontalXXXL },
  group: { breakInside: 'avoid', marginBottom: tokens.spacingVerticalL },
  title: { display: 'block', margin: `0 0 ${tokens.spacingVerticalXS}` },
  note: { display: 'block', margin: `0 0 ${tokens.spacingVerticalXS}`, color: tokens.colorNeutralForeground3 },
  keys: {
    display: 'grid',
    gridTemplateColumns: '1fr auto',
    alignItems: 'center',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    margin: 0,
  },
  key: { margin: 0, textAlign: 'right' },
});

/** Its key and its menu entry only say what to do instead, as no sale can be put on hold. */
const WITHOUT_ACTION = 'sale.holdResume';

/** What other keys do in a sale. Nobody can change them. */
const KEYS_IN_SALE = [
  { label: 'Take what is there, and go on', keys: 'Enter' },
  { label: 'Next box', keys: 'Tab' },
  { label: 'From the search up to the quantities, and back down', keys: 'Up, Down' },
  { label: '5 of the next item, always', keys: '5*' },
  { label: '5 of the next item, or of the marked one: the till asks', keys: '5, Enter' },
  { label: 'Take back what was typed in a box, or go to the search', keys: 'Esc' },
];

/** All keyboard shortcuts at a glance, as they are set now. Pages that the user may not view are left out. */
export function ShortcutHelp({ open, onOpenChange }: DialogState) {
  const styles = useStyles();
  const { canForNavKey } = usePermissions();
  // Only the presence of a handler for `sale.new` counts here; it is what tells the checkout from
  // other pages.
  const isAtTill = useHandledShortcut('sale.new') !== undefined;
  // A binding without a key drops out here, so `displayAccelerator` below never gets an empty one.
  // A binding without a `navKey` belongs to no page and needs no right, while one with a `navKey`
  // stays only if the user may view that page.
  const usable = useShortcutBindings().filter(
    ({ id, accelerator, navKey }) => accelerator && id !== WITHOUT_ACTION && (!navKey || canForNavKey(navKey)),
  );
  // On a bill, the page shows what works there. Only the checkout has a last receipt to print.
  const works = (id: string): boolean => !isAtTill || isHandled(id);
  return (
    <PlainDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Keyboard Shortcuts"
      maxWidth={760}
      actions={
        <Button {...FINISHES} appearance="primary" onClick={() => onOpenChange(false)}>
          Got it
        </Button>
      }
    >
      <div className={styles.groups}>
        {SHORTCUT_GROUPS.map(({ title, categories }) => (
          <section key={title} className={styles.group}>
            <Subtitle2 as="h3" className={styles.title}>
              {title}
            </Subtitle2>
            {categories.includes('sale') && !isAtTill && (
              <Caption1 as="p" className={styles.note}>
                These work wherever a bill is entered. The cash drawer opens from anywhere.
              </Caption1>
            )}
            <dl className={styles.keys}>
              {usable
                .filter(({ id, category }) => categories.includes(category) && works(id))
                .map(({ id, label, accelerator }) => (
                  <Shortcut key={id} label={label} keys={displayAccelerator(accelerator)} />
                ))}
              {categories.includes('sale') && keyOf('sale.focusParty') && (
                <Shortcut label="Payment Method" keys={`${keyOf('sale.focusParty')}, Tab, Tab`} />
              )}
              {categories.includes('sale') && keyOf('sale.new') && (
                <Shortcut label="Save a form that is open over the sale" keys={keyOf('sale.new')} />
              )}
              {categories.includes('sale') && KEYS_IN_SALE.map((key) => <Shortcut key={key.label} {...key} />)}
            </dl>
          </section>
        ))}
      </div>
    </PlainDialog>
  );
}

/**
 * The fragment matters: `dt` and `dd` must be direct children of the two-column grid, so that each
 * pair fills one row. A wrapper element would put both into a single cell.
 */
function Shortcut({ label, keys }: { label: string; keys: string }) {
  return (
    <>
      <dt>{label}</dt>
      <dd className={useStyles().key}>
        <KeyCap>{keys}</KeyCap>
      </dd>
    </>
  );
}
