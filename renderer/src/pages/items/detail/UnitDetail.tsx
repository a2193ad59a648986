/*
 * Shows one unit with the conversions that have it on either side, and lets them be added and
 * deleted. The rights to add and to delete are checked apart: a role with only the first gets the
 * button, but neither a row menu nor a bulk deletion.
 */
import { AddRegular, EditRegular } from '@fluentui/react-icons';
import { UNIT_CONVERSIONS, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { TONES, useListRows, DeletableGrid, type ListTable } from '#kit';
import type { UnitConversionRow, UnitRow } from '#shared/records/items';
import { UNIT_CONV_COLUMNS } from '../columns';
import { formDialog } from '../dialogs';
import { conversionForm, deleteConversion, unitForm } from '../masterData';
import { DetailFrame } from './DetailFrame';
import type { DetailProps } from './detailProps';

/**
 * The menu gets the whole row and takes its numeric id. The grid's bulk deletion gets a row key
 * instead, which is turned back into a number there.
 */
const deleteEntry = ({ id }: UnitConversionRow) => [
  { label: 'Delete', color: TONES.red, onClick: () => void deleteConversion(id) },
];

/** A unit, over the conversions that it takes part in. Units are never deleted: stored documents count in them. */
export function UnitDetail({ unit, show, onBack, list }: DetailProps & { unit: UnitRow }) {
  const { can } = usePermissions();
  const mayDelete = can('items', 'delete');
  const addConversion = { label: 'Add Conversion', onAdd: () => show(formDialog(() => conversionForm(unit))) };
  // Names 'units' as a source because the cells show the short names of units, which can change
  // while the conversions stay the same.
  const table = useFromBooks(
    (): ListTable<UnitConversionRow> => ({
      columns: UNIT_CONV_COLUMNS,
      id: ({ id }) => id,
      menu: mayDelete ? deleteEntry : undefined,
    }),
    [mayDelete],
    'units',
  );
  // A unit can be the bigger or the smaller side: a conversion from dozen to piece is listed under
  // both units.
  const conversions = useFromBooks(
    () => UNIT_CONVERSIONS.filter(({ bigUnitId, smallUnitId }) => [bigUnitId, smallUnitId].includes(unit.id)),
    [unit.id],
    'unitConversions',
  );
  // No search is passed, as this detail has no search field, so all conversions of the unit are
  // listed.
  const rows = useListRows(conversions, table);

  return (
    <DetailFrame
      title={unit.full}
      actions={[
        {
          label: addConversion.label,
          icon: <AddRegular />,
          right: 'add',
          isPrimary: true,
          run: addConversion.onAdd,
        },
        {
          label: 'Edit unit',
          menuLabel: 'Edit Unit',
          icon: <EditRegular />,
          right: 'edit',
          run: () => show(formDialog(() => unitForm(unit))),
        },
      ]}
      onBack={onBack}
    >
      <DeletableGrid
        name={`${unit.full} — Conversions`}
        columns={table.columns}
        rows={rows}
        emptyText="No conversions yet"
        first={can('items', 'add') ? addConversion : undefined}
        entityLabel="conversion"
        remove={mayDelete ? (id) => deleteConversion(Number(id)) : undefined}
        ticks={list.ticks}
      />
    </DetailFrame>
  );
}
