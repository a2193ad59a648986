/*
 * Asks for the number of pieces in a box and writes it to the item as `packQty`. The item is read
 * from the books when the form's values are made, and the save builds its edit from that copy.
 */
import { getItemById, updateItemAction } from '#data/books';
import { FormDialog, useFreshForm, type DialogState } from '#kit';
import { itemEditOf } from '#shared/rules/itemEdits';
import { BoxSize } from '../parts/BoxSize';

interface BoxSizeDialogProps extends DialogState {
  itemId: number;
}

/** Asks in the middle of a bill how many the box holds that was just scanned, and stores that with its item. */
export function BoxSizeDialog({ itemId, ...frame }: BoxSizeDialogProps) {
  const [{ item, size, problem }, change] = useFreshForm(frame.open, () => ({
    item: getItemById(itemId),
    size: '',
    problem: '',
  }));
  // Stands after the hook, which has to run in each render. An id without an item shows nothing.
  if (!item) return null;
  const { name, unitId } = item;
  const save = async (): Promise<boolean> => {
    // A blank counts as 0 and is refused like a zero; "12" stores 12. The result of the update is
    // the dialog's answer, so a failed one doesn't count as saved.
    if (Number(size) > 0) return updateItemAction(itemEditOf(item, { packQty: Number(size) }));
    change({ problem: 'How many does one scan count?' });
    return false;
  };
  return (
    <FormDialog
      {...frame}
      maxWidth={420}
      title={`How many ${name} does this box hold?`}
      subtitle={`To enter single pieces, cancel this and choose "${name}" from the list.`}
      primaryLabel="Save"
      entered={size}
      onSubmit={save}
    >
      <BoxSize
        unitId={unitId}
        size={size}
        onType={(typed) => change({ size: typed, problem: '' })}
        required
        problem={problem}
      />
    </FormDialog>
  );
}
