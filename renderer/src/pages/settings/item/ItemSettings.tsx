/*
 * Draws the item category of the settings as two cards, one with switches and choices, one with
 * the custom fields of items. Values come from the settings store through useSettings, and changes
 * made here are written straight back with setVal or setSettings, without a draft. The add dialog
 * is the exception: it keeps its own form until it is submitted, then writes to the same store
 * from which the list here is drawn.
 */
import { Button } from '@fluentui/react-components';
import { setSettings, setVal, useSettings } from '#data/settings/settingsStore';
import { Chevron, InfoTip, NumberStepper, Dropdown, RemoveRowButton, useTarget } from '#kit';
import { Caption } from '#kit/page/cards';
import { Card, CardColumns, Entries, Entry, Line } from '../parts/layout';
import { Checks } from '../parts/switches';
import { AddCustomFieldDialog } from './AddCustomFieldDialog';
import { DESCRIPTION, ITEM_CHECKS } from './switches';

/**
 * The chosen text itself is what gets stored, so rewording an option leaves earlier saved choices
 * without a match.
 */
const WHAT_SELL_OPTIONS = ['Product/Service', 'Product', 'Service'];

export function ItemSettings() {
  const { vals, customFields } = useSettings();
  // Opens the add dialog; show() gets no argument, because a new field has no record yet.
  const adding = useTarget();
  // Filters by id, since two fields may have the same label, and builds a new array instead of
  // changing the stored one.
  const remove = (id: string): void =>
    setSettings({ customFields: { item: customFields.item.filter((field) => field.id !== id) } });
  return (
    <CardColumns>
      <Card title="Item Settings">
        <Checks rows={ITEM_CHECKS} />
        <Line>
          <span>What do you sell?</span>
          <InfoTip content="Changes labels across the app (e.g. Items vs Services)" />
          <Dropdown
            size="small"
            aria-label="What do you sell?"
            options={WHAT_SELL_OPTIONS}
            value={vals.whatSell}
            onChange={(value) => setVal('whatSell', value)}
          />
        </Line>
        <Checks rows={DESCRIPTION} />
        <Line>
          <div>
            <div>Quantity</div>
            <Caption>(upto Decimal Places)</Caption>
          </div>
          <InfoTip content="Number of decimal places allowed in item quantities" />
          <NumberStepper
            label="Quantity"
            value={vals.qty}
            suffix="e.g. 0.00"
            onChange={(value) => setVal('qty', value)}
          />
        </Line>
        {/* The search leads here for all of them. */}
        <Caption>
          MRP, batches, serial numbers, expiry dates, model and size: open Items, press the gear, then More Settings.
        </Caption>
      </Card>
      <Card title="Item Custom Fields" info="Add your own fields to the item form">
        <Entries>
          {customFields.item.map(({ id, label, type }) => (
            <Entry key={id} name={label}>
              <Caption>{type}</Caption>
              <RemoveRowButton label="Delete" size="small" onRemove={() => remove(id)} />
            </Entry>
          ))}
        </Entries>
        <Line>
          <Button icon={<Chevron />} iconPosition="after" onClick={() => adding.show()}>
            Add Custom Fields
          </Button>
        </Line>
      </Card>
      <AddCustomFieldDialog {...adding.dialog} scope="item" />
    </CardColumns>
  );
}
