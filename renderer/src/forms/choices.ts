/** Records as options, whose value is the id. Two parties may have one name: their phone numbers tell them apart. */
export const byName = (records: readonly { id: number; name: string; phone?: string }[]) =>
  records.map(({ id, name, phone }) => ({ value: String(id), label: phone ? `${name} (${phone})` : name }));
