import { num, str } from '#shared/records/values';
import { isSameName } from '#shared/rules/sameName';
import { tellingName } from '#shared/rules/unitNames';
import { areConverted, conversionFactor, type Units } from '#shared/rules/units';
import type { Books, Fields, Row } from './books';
import { recordsIn, withFields, type Kind } from './kind';
import { restampSharesOf } from './shares';

export const PARTIES: Kind = {
  name: 'companies',
  needs: ['name', 'company', 'group_name'],
  together: [['identity_type', 'id_no']],
  removed: restampSharesOf,
};

export const CATEGORIES: Kind = {
  name: 'categories',
  needs: ['name', 'code'],
  references: { parent_id: 'categories' },
  twin: (books, sent) => namesakes(books, 'categories', sent)[0],
};

export const BRANDS: Kind = {
  name: 'brands',
  needs: ['name'],
  unique: { field: 'name', as: 'name', inAnyCase: true },
  // A till that knows the brand by its earlier name means another one.
  twin: (books, sent) => namesakes(books, 'brands', sent).find(({ fields }) => !fields.renamed),
};

export const EXPENSE_CATEGORIES: Kind = {
  name: 'expense_categories',
  needs: ['name', 'code'],
  references: { parent_id: 'expense_categories', account_id: 'accounts' },
  twin: (books, sent) => namesakes(books, 'expense_categories', sent)[0],
  isNeeded: (books, { id }) =>
    books.where("list = 'expenses' AND json_extract(fields, '$.category_id') = ? LIMIT 1", id).length > 0,
};

export const UNITS: Kind = {
  name: 'units',
  needs: ['name', 'code'],
  twin: (books, sent) => sameUnit(books, sent) ?? sameUnit(books, { ...sent, name: nameWithFactor(books, sent) }),
  complete(row, { books, sent, before }) {
    const unit = before ? row : withFields(row, { name: nameWithFactor(books, sent) });
    const known = recordsIn(before?.fields.conversions);
    // The update of a renamed unit repeats what its till last pulled of the conversions, or leaves them out.
    // Conversions are sent by themselves, so the stored ones stay.
    const isRenamed = before !== undefined && 'name' in sent;
    const conversion = isRenamed ? undefined : conversionIn(books, sent);
    if (!conversion) return withFields(unit, { conversions: known });
    return withFields(unit, {
      conversions: [...known.filter(({ base_unit }) => base_unit !== conversion.base_unit), conversion],
    });
  },
  show(_books, { fields }) {
    const conversions = recordsIn(fields.conversions);
    const latest = conversions.at(-1);
    return { conversions, base_unit: null, operation_value: null, operator: latest ? '*' : null, ...latest };
  },
};

/** The records with this name under the same parent. There are few of these kinds. */
const namesakes = (books: Books, kind: 'brands' | 'categories' | 'expense_categories' | 'units', sent: Fields): Row[] =>
  books
    .listed(kind)
    .filter(({ fields }) => isSameName(fields.name, sent.name) && num(fields.parent_id) === num(sent.parent_id));

const sameUnit = (books: Books, sent: Fields): Row | undefined =>
  namesakes(books, 'units', sent).find((unit) => !conflictOf(books, unit, sent.factors));

/** Two tills may each have a box, and not the same number of pieces in it. The later one is then told by its number. */
function nameWithFactor(books: Books, { name, factors, apart, parent_id }: Fields): string {
  const [held] = apart === true ? [] : namesakes(books, 'units', { name, parent_id });
  const conflict = held && conflictOf(books, held, factors);
  return conflict ? `${str(name)} (${num(conflict.factor)} ${str(conflict.name)})` : str(name);
}

/** The first of a till's factors that differs from what this unit makes of a unit of that name. */
function conflictOf(books: Books, unit: Row, factors: unknown): Fields | undefined {
  return recordsIn(factors).find(({ name, factor }) =>
    namesakes(books, 'units', { name }).some((other) => {
      const units = unitsAmong(books, [unit.id, other.id]);
      const factorBy = (conversions: Units['conversions']) =>
        conversionFactor({ ...units, conversions }, unit.id, other.id);
      const known = factorBy(units.conversions);
      const meant = factorBy([{ bigUnitId: unit.id, smallUnitId: other.id, factor: num(factor) }]);
      return areConverted(units.conversions, unit.id, other.id) && Math.abs(known / meant - 1) > 1e-6;
    }),
  );
}

function conversionIn(books: Books, sent: Fields) {
  const operation_value = num(sent.operation_value);
  if (!sent.base_unit || sent.operator !== '*' || operation_value <= 0) return undefined;
  return { base_unit: books.issued('units', sent.base_unit).id, operation_value };
}

/** The given units, with their conversions into smaller ones. */
export const unitsAmong = (books: Books, unitIds: readonly number[]): Units => ({
  conversions: unitIds.flatMap((bigUnitId) =>
    recordsIn(books.live('units', bigUnitId)?.fields.conversions).map((conversion) => ({
      bigUnitId,
      smallUnitId: num(conversion.base_unit),
      factor: num(conversion.operation_value),
    })),
  ),
  nameOf(unitId) {
    const unit = books.live('units', unitId)?.fields;
    return tellingName({ full: str(unit?.name), short: str(unit?.code) });
  },
});
