/*
 * Shows the tax rates and the tax groups as two cards drawn by one generic list. The page gives
 * each list its entries, a way to describe one, and what to do on edit and delete. Editing opens a
 * dialog that all rows of a list share, with the entry as its target or with none for a new one,
 * while deleting asks for confirmation first. A group's percentage is added up from the rates on
 * each render, so it follows a changed rate without being stored.
 */
import { Text } from '@fluentui/react-components';
import { AddRegular, EditRegular, ReceiptMoneyRegular } from '@fluentui/react-icons';
import { usePermissions } from '#data/rights/usePermissions';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import { EmptyState, IconButton, RemoveRowButton, useTarget } from '#kit';
import type { TaxGroup, TaxRate } from '#shared/settings/settings';
import { ConfirmDeleteDialog } from '../parts/ConfirmDeleteDialog';
import { Card, CardColumns, Entries, Entry } from '../parts/layout';
import { TaxGroupDialog, TaxRateDialog } from './taxDialogs';
import { combinedRate, membersOf, withoutRate } from './taxLists';

export function TaxesSettings() {
  // Kept whole because withoutRate needs both lists: deleting a rate also takes its id out of the
  // groups, and the two lists are stored in one call.
  const settings = useSettings();
  const { taxRates, taxGroups } = settings;
  const rateForm = useTarget<TaxRate>();
  const groupForm = useTarget<TaxGroup>();
  // A group whose members A and B have rates of 5 and 17 reads 22% with "A + B" below. If none of
  // its ids is found, the sum is 0 and the empty join gives way to "No taxes selected".
  return (
    <CardColumns>
      <TaxList
        title="Tax Rates"
        kind="tax rate"
        empty="No tax rates yet. Click + to add one."
        entries={taxRates}
        describe={({ rate }) => ({ percent: rate || 0 })}
        onEdit={rateForm.show}
        onDelete={(id) => saveSettings(withoutRate(settings, id))}
      />
      <TaxList
        title="Tax Group"
        kind="tax group"
        empty="No tax groups yet. Group existing rates with +."
        entries={taxGroups}
        describe={({ rateIds }) => ({
          percent: combinedRate(rateIds, taxRates),
          sub:
            membersOf(rateIds, taxRates)
              .map(({ name }) => name)
              .join(' + ') || 'No taxes selected',
        })}
        onEdit={groupForm.show}
        onDelete={(id) => saveSettings({ taxGroups: taxGroups.filter((group) => group.id !== id) })}
      />
      <TaxRateDialog {...rateForm.dialog} editing={rateForm.target} />
      <TaxGroupDialog {...groupForm.dialog} editing={groupForm.target} />
    </CardColumns>
  );
}

interface TaxListProps<Tax> {
  title: string;
  kind: string;
  empty: string;
  entries: readonly Tax[];
  /**
   * The percentage is printed as it comes, so rounding and a missing figure have to be dealt with
   * here, as combinedRate and "rate || 0" do.
   */
  describe: (entry: Tax) => { percent: number; sub?: string };
  /** Opens the dialog for an entry, or for a new one. */
  onEdit: (entry?: Tax) => void;
  /**
   * Gets only the id, since a rate and a group are removed in different ways. The promise is
   * passed on to the confirmation dialog.
   */
  onDelete: (id: string) => Promise<void>;
}

function TaxList<Tax extends TaxRate | TaxGroup>({
  title,
  kind,
  empty,
  entries,
  describe,
  onEdit,
  onDelete,
}: TaxListProps<Tax>) {
  // Without this right the list can only be read: the buttons to add, edit and delete are left
  // out, and so is the offer to add a first entry.
  const mayEdit = usePermissions().can('settings', 'edit');
  // The entry that waits for confirmation. It belongs to this list alone and is apart from the
  // page's targets for editing.
  const { dialog, target, show: askToDelete } = useTarget<Tax>();
  // The handler calls onEdit without an argument. Passed on directly, onEdit would get the click
  // event and take it for the entry to edit.
  const add = (
    <IconButton
      label={`Add ${kind}`}
      appearance="primary"
      size="small"
      shape="circular"
      icon={<AddRegular />}
      onClick={() => onEdit()}
    />
  );
  return (
    <Card title={title} action={mayEdit && add}>
      <Entries>
        {entries.map((entry) => {
          const { percent, sub } = describe(entry);
          return (
            <Entry key={entry.id} name={entry.name} sub={sub}>
              <Text weight="semibold">{percent}%</Text>
              {mayEdit && <IconButton label="Edit" size="small" icon={<EditRegular />} onClick={() => onEdit(entry)} />}
              {mayEdit && <RemoveRowButton label="Delete" size="small" onRemove={() => askToDelete(entry)} />}
            </Entry>
          );
        })}
      </Entries>
      {entries.length === 0 && (
        <EmptyState
          text={empty}
          icon={<ReceiptMoneyRegular />}
          first={mayEdit ? { label: `Add ${kind}`, onAdd: () => onEdit() } : undefined}
        />
      )}
      <ConfirmDeleteDialog
        {...dialog}
        kind={kind}
        name={target?.name}
        onConfirm={() => target && onDelete(target.id)}
      />
    </Card>
  );
}
