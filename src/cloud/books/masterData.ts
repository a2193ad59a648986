import { num } from '#shared/records/values';
import type { Books, Fields } from './books';
import { recordsIn, withFields, type Kind } from './kind';
import { restampSharesOf } from './shares';

export const PARTIES: Kind = {
  name: 'companies',
  needs: ['name', 'company', 'group_name'],
  removed: restampSharesOf,
};

export const CATEGORIES: Kind = {
  name: 'categories',
  needs: ['name', 'code'],
  references: { parent_id: 'categories' },
};

export const BRANDS: Kind = {
  name: 'brands',
  needs: ['name'],
  unique: { field: 'name', whenTaken: 'same', inAnyCase: true },
};

export const EXPENSE_CATEGORIES: Kind = {
  name: 'expense_categories',
  needs: ['name', 'code'],
  references: { parent_id: 'expense_categories', account_id: 'accounts' },
};

export const UNITS: Kind = {
  name: 'units',
  needs: ['name', 'code'],
  complete(row, { books, sent, before }) {
    const known = recordsIn(before?.fields.conversions);
    // The update of a renamed unit repeats what its till last pulled of the conversions, or leaves them out.
    // Conversions are sent by themselves, so the stored ones stay.
    const isRenamed = before !== undefined && 'name' in sent;
    const conversion = isRenamed ? undefined : conversionIn(books, sent);
    if (!conversion) return withFields(row, { conversions: known });
    return withFields(row, {
      conversions: [...known.filter(({ base_unit }) => base_unit !== conversion.base_unit), conversion],
    });
  },
  show(_books, { fields }) {
    const conversions = recordsIn(fields.conversions);
    const latest = conversions.at(-1);
    return { conversions, base_unit: null, operation_value: null, operator: latest ? '*' : null, ...latest };
  },
};

function conversionIn(books: Books, sent: Fields) {
  const operation_value = num(sent.operation_value);
  if (!sent.base_unit || sent.operator !== '*' || operation_value <= 0) return undefined;
  return { base_unit: books.issued('units', sent.base_unit).id, operation_value };
}

/** The conversions of the given units into smaller ones. */
export const conversionsOf = (books: Books, unitIds: readonly number[]) =>
  unitIds.flatMap((bigUnitId) =>
    recordsIn(books.live('units', bigUnitId)?.fields.conversions).map((conversion) => ({
      bigUnitId,
      smallUnitId: num(conversion.base_unit),
      factor: num(conversion.operation_value),
    })),
  );
