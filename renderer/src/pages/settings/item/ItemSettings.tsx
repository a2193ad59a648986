import { Button } from '@fluentui/react-components';
import { ITEM_SETTING_CHECKS } from '#data/settings/itemSettings';
import { setSettings, setVal, useSettings } from '#data/settings/settingsStore';
import { Chevron, InfoTip, NumberStepper, OptionDropdown, useTarget } from '#kit';
import { Caption } from '#kit/page/cards';
import { DeleteButton } from '../parts/fields';
import { Card, CardColumns, Entries, Entry, Line } from '../parts/layout';
import { Checks, type Check } from '../parts/switches';
import { AddCustomFieldDialog } from './AddCustomFieldDialog';

const ITEM_CHECKS: readonly Check[] = [
  { key: 'it_enableItem', label: 'Enable Item', info: 'Turn item tracking on for this business' },
  { key: 'it_barcode', label: 'Barcode Scan', info: 'Scan barcodes to add items to a transaction' },
  { key: 'it_stock', label: 'Stock Maintenance', info: 'Track available quantity per item' },
  {
    key: ITEM_SETTING_CHECKS.manufacturing,
    label: 'Manufacturing',
    info: 'Show the Manufacturing tab on the item form for recording raw materials and Bill of Materials cost',
  },
  { key: ITEM_SETTING_CHECKS.unitManagement, label: 'Items Unit', info: 'Track items by unit (pcs, kg, box, etc.)' },
  { key: 'it_defaultUnit', label: 'Default Unit', info: 'Pre-fill a default unit on new items' },
  { key: ITEM_SETTING_CHECKS.itemCategory, label: 'Item Category', info: 'Group items into categories' },
];

const DESCRIPTION: readonly Check[] = [
  {
    key: ITEM_SETTING_CHECKS.description,
    label: 'Description',
    info: 'Add a free-text description field to items',
    changeText: true,
  },
];

const WHAT_SELL_OPTIONS = ['Product/Service', 'Product', 'Service'];

export function ItemSettings() {
  const { vals, customFields } = useSettings();
  const adding = useTarget();
  const remove = (id: string): void =>
    setSettings({ customFields: { item: customFields.item.filter((field) => field.id !== id) } });
  return (
    <CardColumns>
      <Card title="Item Settings">
        <Checks rows={ITEM_CHECKS} />
        <Line>
          <span>What do you sell?</span>
          <InfoTip content="Changes labels across the app (e.g. Items vs Services)" />
          <OptionDropdown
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
      </Card>
      <Card title="Item Custom Fields" info="Add your own fields to the item form">
        <Entries>
          {customFields.item.map(({ id, label, type }) => (
            <Entry key={id} name={label}>
              <Caption>{type}</Caption>
              <DeleteButton onClick={() => remove(id)} />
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
