/**
 * A record as an option of a choice, whose value is then the id. Two parties may have the same name, and their phone numbers
 * tell them apart.
 */
export const choiceOf = ({ id, name, phone }: { id: number; name: string; phone?: string }) => ({
  value: String(id),
  label: phone ? `${name} (${phone})` : name,
});
