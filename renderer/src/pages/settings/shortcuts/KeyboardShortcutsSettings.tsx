/*
 * Shows the shortcuts in cards by group and, in the desktop build, lets the user add, change and
 * remove them. The rows are drawn from useShortcutBindings, while changes go out through the
 * shortcut client, so no list of bindings is kept or edited here. Each row has its own capturing
 * state. The dialogs for adding and deleting exist once for the whole page and are opened through
 * their useTarget.
 */
import { useRef, useState } from 'react';
import { Badge, Button, Spinner, Text, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, DismissRegular, EditRegular } from '@fluentui/react-icons';
import { getAllNavTargets } from '#data/navigation/nav';
import { isDesktopBuild } from '#device/build';
import { focusOn, ReasonButton, RemoveRowButton, useLoaded, useTarget, notifyWhenFailed } from '#kit';
import { SHORTCUT_GROUPS } from '#services/shortcuts/groups';
import { getBindings, removeBinding, updateBinding } from '#services/shortcuts/shortcutClient';
import { useShortcutBindings } from '#services/shortcuts/useShortcuts';
import { displayAccelerator } from '#shared/shortcuts/accelerator';
import { CUSTOM_SHORTCUT_ID_PREFIX, type ShortcutBinding } from '#shared/shortcuts/shortcuts';
import { ConfirmDeleteDialog } from '../parts/ConfirmDeleteDialog';
import { Card, CardStack, Entries, Entry } from '../parts/layout';
import { AddShortcutDialog } from './AddShortcutDialog';
import { CaptureBox } from './CaptureBox';

/**
 * Read once, when the module loads, and not again at each render.
 */
const NAV_TARGETS = getAllNavTargets();

const useStyles = makeStyles({
  warning: { color: tokens.colorStatusWarningForeground1 },
  keys: { flexShrink: 0 },
});

export function KeyboardShortcutsSettings() {
  const styles = useStyles();
  const bindings = useShortcutBindings();
  // The result of getBindings serves only to tell that loading is over; the rows come from
  // bindings. Until then each card has a spinner, so that an empty list is not mistaken for a
  // group without shortcuts.
  const isLoaded = useLoaded(true, getBindings) !== undefined;
  const adding = useTarget();
  // Holds the binding that a row asked to delete, which gives the dialog its name and the id to
  // remove.
  const deleting = useTarget<ShortcutBinding>();

  // The pages to which no binding leads. Once a page has a shortcut it drops out, so the dialog
  // does not offer it a second time.
  const targets = NAV_TARGETS.filter(({ key }) => !bindings.some(({ navKey }) => navKey === key));
  // Two conditions hold the button back: outside the desktop build it is disabled, and the card's
  // warning says why; with no page left, whyNot gives the reason.
  const addButton = (
    <ReasonButton
      size="small"
      icon={<AddRegular />}
      disabledFocusable={!isDesktopBuild()}
      whyNot={targets.length === 0 && 'Every page has a shortcut already.'}
      onClick={() => adding.show()}
    >
      Add Shortcut
    </ReasonButton>
  );
  return (
    <CardStack>
      {SHORTCUT_GROUPS.map(({ title, caption, categories }) => {
        // Only a group with the navigation category gets the button and the warning, since a
        // shortcut added here opens a page.
        const isNavigation = categories.includes('navigation');
        // A group may cover several categories. A binding whose category is in none of the groups
        // is not listed at all.
        const rows = bindings.filter(({ category }) => categories.includes(category));
        return (
          <Card key={title} title={title} action={isNavigation && addButton} note={caption}>
            {isNavigation && !isDesktopBuild() && (
              <Text size={200} className={styles.warning}>
                Keyboard shortcuts can only be customized in the desktop app.
              </Text>
            )}
            {isLoaded ? (
              <Entries>
                {rows.map((binding) => (
                  <ShortcutRow key={binding.id} binding={binding} onDelete={deleting.show} />
                ))}
              </Entries>
            ) : (
              <Spinner size="tiny" label="Loading shortcuts…" />
            )}
          </Card>
        );
      })}
      <AddShortcutDialog {...adding.dialog} targets={targets} />
      <ConfirmDeleteDialog
        {...deleting.dialog}
        kind="shortcut"
        name={deleting.target?.label}
        onConfirm={() =>
          deleting.target && notifyWhenFailed(removeBinding(deleting.target.id), { title: 'Could not remove shortcut' })
        }
      />
    </CardStack>
  );
}

/** A shortcut whose keys can be captured anew, until the box loses the focus. */
function ShortcutRow({
  binding,
  onDelete,
}: {
  binding: ShortcutBinding;
  onDelete: (binding: ShortcutBinding) => void;
}) {
  const styles = useStyles();
  const { id, label, accelerator, isCustomized } = binding;
  // Kept in the row, so several rows do not need to agree on which one is capturing. When another
  // row's box takes the focus, onBlur ends the capture in this one.
  const [isCapturing, setCapturing] = useState(false);
  // The same button serves as Edit and as Cancel and stays in place when the badge and the box
  // change over, so it can receive the focus afterwards.
  const button = useRef<HTMLButtonElement>(null);
  // Ends the capture and returns the focus to the button, as it would otherwise be lost with the
  // removed box. The onBlur handler only clears the flag, because the user has then already moved
  // the focus elsewhere.
  const stop = (): void => {
    setCapturing(false);
    focusOn(button.current);
  };
  const capture = (keys: string): void => {
    // Comes before the update, so the row is back to its badge at once and does not wait for the
    // result. A failure shows up as a notice.
    stop();
    void notifyWhenFailed(updateBinding(id, keys), { title: 'Could not set shortcut' });
  };
  return (
    <Entry name={label}>
      {isCapturing ? (
        <CaptureBox
          takesFocus
          text="Press keys…"
          onCapture={capture}
          onEscape={stop}
          onBlur={() => setCapturing(false)}
        />
      ) : (
        <Badge
          dir="ltr"
          className={styles.keys}
          size="large"
          shape="rounded"
          appearance="tint"
          color={isCustomized ? 'brand' : 'informative'}
        >
          {displayAccelerator(accelerator) || 'Unassigned'}
        </Badge>
      )}
      {isDesktopBuild() && (
        <Button
          ref={button}
          appearance="subtle"
          size="small"
          aria-label={isCapturing ? 'Cancel' : 'Edit'}
          icon={isCapturing ? <DismissRegular /> : <EditRegular />}
          // Pressing "Cancel" must not take the focus from the capture box: that would end the capture, and the click
          // would then start a new one.
          onMouseDown={(event) => isCapturing && event.preventDefault()}
          onClick={isCapturing ? stop : () => setCapturing(true)}
        />
      )}
      {isDesktopBuild() && id.startsWith(CUSTOM_SHORTCUT_ID_PREFIX) && (
        <RemoveRowButton label="Delete" size="small" onRemove={() => onDelete(binding)} />
      )}
    </Entry>
  );
}
