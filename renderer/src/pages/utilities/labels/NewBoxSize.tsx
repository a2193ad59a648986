/*
 * Takes the number that a box holds and saves it as the item's pack quantity. The size stays text
 * while it is typed and becomes a number only for the check and for the save. A missing right is
 * named before a missing size, since filling in the field wouldn't help then.
 */
import { useState } from 'react';
import { updateItemAction, type ItemRow } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { BoxSize } from '#forms/item/parts/BoxSize';
import { ReasonButton, notifyWhenDone, useAction } from '#kit';
import { Row } from '#kit/page/cards';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import { itemEditOf } from '#shared/rules/itemEdits';

/** Asks how many an item's box holds, without which nobody knows what it costs. */
export function NewBoxSize({ item }: { item: ItemRow }) {
  const { can } = usePermissions();
  const [size, setSize] = useState('');
  // Typed text counts as unsaved, even where it isn't a usable number yet.
  useUnsavedPage(size !== '');
  const { busy, run } = useAction();
  const save = async (): Promise<void> => {
    await notifyWhenDone(updateItemAction(itemEditOf(item, { packQty: Number(size) })), {
      title: 'Box saved',
      body: `${item.name} · ${size} in the box`,
    });
  };
  // Blank text becomes 0 and letters become NaN; neither is above 0, so one comparison refuses
  // both, along with negative numbers.
  const whyNot = Number(size) > 0 ? undefined : 'Enter how many the box holds first';
  return (
    <Row>
      <BoxSize unitId={item.unitId} size={size} onType={setSize} required />
      <ReasonButton
        size="small"
        appearance="primary"
        disabledFocusable={busy}
        whyNot={can('utilities', 'edit') ? whyNot : 'Your role may not save the size of a box. Ask the owner.'}
        onClick={() => void run(save)}
      >
        Save
      </ReasonButton>
    </Row>
  );
}
