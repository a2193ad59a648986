/*
 * Shows a dialog that gives a page its own key combination. It has no button for saving: a
 * combination pressed in the CaptureBox runs add, which checks the label, then the keys, then
 * stores the binding and closes the dialog. A fault is kept in the form and shown at its field. If
 * storing fails, a notice appears and the dialog stays open with its entries.
 */
import { useRef } from 'react';
import { Button, Field, Input } from '@fluentui/react-components';
import {
  focusOn,
  Dropdown,
  PlainDialog,
  notify,
  showFaults,
  useFormClosing,
  useFreshForm,
  type DialogState,
  notifyFailure,
} from '#kit';
import { Caption } from '#kit/page/cards';
import { addBinding, currentBindings } from '#services/shortcuts/shortcutClient';
import { displayAccelerator } from '#shared/shortcuts/accelerator';
import { LABEL_REQUIRED, faultOfKeys } from '#shared/shortcuts/shortcuts';
import { CaptureBox } from './CaptureBox';

interface AddShortcutDialogProps extends DialogState {
  /** The pages that have no shortcut yet. */
  targets: readonly { key: string; label: string }[];
}

interface ShortcutForm {
  /**
   * Taken from targets when the form is made, and shown from here instead of from the prop. The
   * parent's list loses a page as soon as that page has a shortcut, which may be while the dialog
   * is still visible.
   */
  pages: readonly { value: string; label: string }[];
  /**
   * Starts as the first page on offer. With no page left it is empty, and the dialog shows a
   * message in place of the fields.
   */
  navKey: string;
  label: string;
  labelFault?: string;
  keysFault?: string;
}

export function AddShortcutDialog({ targets, ...frame }: AddShortcutDialogProps) {
  const [{ pages, navKey, label, labelFault, keysFault }, change] = useFreshForm<ShortcutForm>(frame.open, () => ({
    pages: targets.map((target) => ({ value: target.key, label: target.label })),
    navKey: targets[0]?.key ?? '',
    label: '',
  }));
  const { cancel, question } = useFormClosing(frame, [navKey, label]);
  const labelBox = useRef<HTMLInputElement>(null);
  const add = async (accelerator: string): Promise<void> => {
    // A label of nothing but spaces counts as missing. The return comes before the keys are
    // examined, so the combination has to be pressed again once the label is filled in.
    if (!label.trim()) return showFaults(() => change({ labelFault: LABEL_REQUIRED }));
    // Asks for the bindings at the moment of the press, so that the keys are compared with the
    // present ones and not with those of an earlier render.
    const fault = faultOfKeys(currentBindings(), accelerator);
    // Runs without a fault too: undefined then clears the message that an earlier refused
    // combination left behind.
    change({ keysFault: fault });
    // The capture box has the focus still, for another combination.
    if (fault) return;
    try {
      await addBinding({ label: label.trim(), navKey, accelerator });
      notify({ title: 'Shortcut added', body: `${label.trim()} is now ${displayAccelerator(accelerator)}` });
      // Reached only after addBinding has succeeded. It closes the dialog directly, while cancel
      // is the way out for a form that is given up.
      frame.onOpenChange(false);
    } catch (error) {
      notifyFailure(error, { title: 'Could not add shortcut' });
    }
  };
  return (
    <PlainDialog
      open={frame.open}
      onOpenChange={cancel}
      title="Add Shortcut"
      actions={<Button onClick={cancel}>Cancel</Button>}
    >
      {pages.length === 0 ? (
        'Every page already has a shortcut assigned. Edit or remove an existing shortcut to reassign it.'
      ) : (
        <>
          <Field label="Page">
            <Dropdown options={pages} value={navKey} onChange={(value) => change({ navKey: value })} />
          </Field>
          <Field label="Label" validationMessage={labelFault}>
            <Input
              ref={labelBox}
              value={label}
              onChange={(_, { value }) => change({ label: value, labelFault: undefined })}
            />
          </Field>
          <Field validationMessage={keysFault}>
            {() => (
              <CaptureBox
                text="Click here, then press the key combination to assign…"
                onCapture={(accelerator) => void add(accelerator)}
                onEscape={() => focusOn(labelBox.current)}
              />
            )}
          </Field>
          <Caption>The shortcut opens this page from anywhere in the app.</Caption>
        </>
      )}
      {question}
    </PlainDialog>
  );
}
