/*
 * Draws the foot of the document editor: the total, and the buttons that close or save. Its state
 * comes from the bill through useBill, so it must stand inside a BillContext. Cancel and Save only
 * call back to the parent, while Save & New goes straight to the editor, whose `save` takes true
 * for it.
 */
import type { Ref } from 'react';
import { Button, Spinner, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { AuthorityWait, GrandTotal } from '../bill/views/billParts';
import { useBillLayout } from '../bill/views/layout';
import { SaveButton } from '../bill/views/SaveButton';
import { useBill } from '../bill/views/useBill';
import type { Editor } from './core';
import { windowUpTo } from '#kit';

interface EditorFooterProps {
  editor: Editor;
  footerRef: Ref<HTMLElement>;
  saveRef: Ref<HTMLButtonElement>;
  onSave: () => void;
  onClose: () => void;
}

const PHONE = windowUpTo(767);

/**
 * On a phone the buttons take a row of their own and share its width equally. Without `minWidth:
 * 0` a long label would keep its button from shrinking.
 */
const useStyles = makeStyles({
  buttons: { [PHONE]: { flexBasis: '100%' } },
  button: { [PHONE]: { flex: '1 1 0', minWidth: 0, paddingInline: tokens.spacingHorizontalXS } },
});

/** The total, and the buttons that save or close. Cancel also works during a save, which then still finishes. */
export function EditorFooter({ editor, footerRef, saveRef, onSave, onClose }: EditorFooterProps) {
  const layout = useBillLayout();
  const styles = useStyles();
  // `saving` disables both save buttons, whereas `lock` decides whether they are there at all and
  // whether Save shows the spinner.
  const saving = useBill((state) => state.saving);
  const lock = useBill((state) => state.lock);
  const button = mergeClasses(layout.button, styles.button);
  // Without the right to save, both save buttons are left out rather than disabled, so `saveRef`
  // has no button to point to.
  const maySave = lock !== 'rights';
  return (
    <footer ref={footerRef} className={layout.footer}>
      <GrandTotal />
      <AuthorityWait />
      <div className={mergeClasses(layout.buttons, styles.buttons)} data-tour="txn-save">
        <Button size="large" className={button} onClick={onClose}>
          Cancel
        </Button>
        {maySave && editor.mayAdd() && (
          <SaveButton className={button} appearance="outline" disabled={saving} onSave={() => void editor.save(true)}>
            Save & New
          </SaveButton>
        )}
        {maySave && (
          <SaveButton
            buttonRef={saveRef}
            className={mergeClasses(layout.save, button)}
            appearance="primary"
            icon={lock === 'saving' ? <Spinner size="tiny" aria-hidden /> : undefined}
            disabled={saving}
            onSave={onSave}
          >
            Save
          </SaveButton>
        )}
      </div>
    </footer>
  );
}
