/*
 * Shows the label maker once there is an item to start with, and an invitation to add one
 * otherwise. The maker holds the choices as its only state and derives the plan from them and the
 * books. Settings and preview get the same choices and plan, so both describe the same labels, and
 * changes come back from the settings alone.
 */
import { useState } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { BarcodeScannerRegular } from '@fluentui/react-icons';
import { ITEMS, getItemById, useFromBooks, type ItemRow } from '#data/books';
import { useFirstItem } from '#forms/item/useFirstItem';
import { EmptyState } from '#kit';
import { Panel } from '#kit/page/cards';
import { FIRST_CHOICES, planLabels } from './labelPlan';
import { LabelPreview } from './LabelPreview';
import { LabelSettings } from './LabelSettings';

const useStyles = makeStyles({
  page: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: tokens.spacingHorizontalM },
});

/** Stickers with the code, name and price of an item. */
export function BarcodeGenerator() {
  // Undefined while there are no items, which is what brings up the empty state.
  const item = useFromBooks(() => ITEMS[0], [], 'items');
  const { first, form } = useFirstItem();
  return (
    <>
      {item ? (
        <LabelMaker first={item} />
      ) : (
        <Panel>
          <EmptyState
            text="No items yet"
            hint="Add an item first, then come back here to generate and print its barcode."
            icon={<BarcodeScannerRegular />}
            first={first}
          />
        </Panel>
      )}
      {form}
    </>
  );
}

function LabelMaker({ first }: { first: ItemRow }) {
  const [choices, setChoices] = useState(FIRST_CHOICES);
  // When no item has the chosen id, such as after it was deleted, the plan falls back to the first
  // item. So a plan has an item to work with at all times.
  const plan = useFromBooks(
    () => planLabels(getItemById(choices.itemId) ?? first, choices),
    [choices, first],
    'items',
    'roundOff',
  );
  // A change carries only the fields that differ and is merged into the latest choices, so two
  // changes before the next render don't undo each other.
  return (
    <div className={useStyles().page}>
      <LabelSettings
        choices={choices}
        plan={plan}
        onChange={(changed) => setChoices((last) => ({ ...last, ...changed }))}
      />
      <LabelPreview choices={choices} plan={plan} />
    </div>
  );
}
