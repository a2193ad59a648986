/**
 * Records as the options of a choice, whose value is then the id. Two parties may have the same name, and their phone numbers
 * tell them apart.
 */
export const byName = (records: readonly { id: number; name: string; phone?: string }[]) =>
  records.map(({ id, name, phone }) => ({ value: String(id), label: phone ? `${name} (${phone})` : name }));
