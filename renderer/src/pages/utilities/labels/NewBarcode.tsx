/*
 * Offers a proposed code for an item, lets the user change it, and saves it to the item. The typed
 * text is the only state of its own; the trimmed barcode, the clash with other codes and the
 * reason not to save are worked out from it at each render. The same problem appears below the
 * field and holds back the button, so a blank or taken code can't be saved from here.
 */
import { itemEditOf } from '#shared/rules/itemEdits';
import { useState } from 'react';
import { Button, Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { takenCode, updateItemAction, useFromBooks, type ItemRow } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ReasonButton, notifyWhenDone, useAction } from '#kit';
import { Row } from '#kit/page/cards';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import { proposedCode } from './labelCodes';

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalS,
    padding: tokens.spacingHorizontalM,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
  },
  code: { fontFamily: tokens.fontFamilyMonospace, letterSpacing: '0.12em' },
});

/** Gives an item without a barcode one of its own, which it can then be scanned by. */
export function NewBarcode({ item }: { item: ItemRow }) {
  const styles = useStyles();
  const { can } = usePermissions();
  // The proposal is made only on mounting, so a form for another item has to be mounted anew,
  // which the caller does with a key.
  const [code, setCode] = useState(() => proposedCode(item.id));
  // The proposal depends on the id alone, so an untouched form doesn't count as unsaved, and
  // "Regenerate" brings it back to that state. The untrimmed text is compared: one added space
  // already counts.
  useUnsavedPage(code !== proposedCode(item.id));
  const { busy, run } = useAction();
  const barcode = code.trim();
  // Checks the item as it would be after saving, with the trimmed code, and runs again when the
  // books' items change.
  const taken = useFromBooks(() => takenCode({ ...item, barcode }, item)?.message, [item, barcode], 'items');
  // A blank code is reported first, whatever the check for taken codes says. On the button, a
  // missing right takes the place of either message.
  const problem = barcode ? taken : 'Enter or generate a code first';
  const save = async (): Promise<void> => {
    await notifyWhenDone(updateItemAction(itemEditOf(item, { barcode })), {
      title: 'Barcode saved',
      body: `${item.name} · ${barcode}`,
    });
  };
  return (
    <div className={styles.box} data-tour="barcode-generate">
      <span>
        <b>{item.name}</b> has no barcode saved yet — generate one and save it to the product so it becomes
        searchable/scannable everywhere (POS, stock, etc).
      </span>
      <Field validationMessage={problem}>
        <Input
          aria-label="New barcode"
          className={styles.code}
          value={code}
          onChange={(_, { value }) => setCode(value)}
        />
      </Field>
      <Row>
        <Button size="small" onClick={() => setCode(proposedCode(item.id))}>
          Regenerate
        </Button>
        <ReasonButton
          size="small"
          appearance="primary"
          disabledFocusable={busy}
          whyNot={can('utilities', 'edit') ? problem : 'Your role may not save barcodes. Ask the owner.'}
          onClick={() => void run(save)}
        >
          {busy ? 'Saving…' : 'Generate & Save'}
        </ReasonButton>
      </Row>
    </div>
  );
}
