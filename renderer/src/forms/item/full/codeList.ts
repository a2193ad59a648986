// The extra codes of an item stand in one box, separated by commas. A code that has a comma itself stands in quotes, as
// in a spreadsheet's text file.

export const codesText = (codes: readonly string[]): string =>
  codes.map((code) => (/^"|,/.test(code) ? `"${code.replaceAll('"', '""')}"` : code)).join(', ');

export const codesIn = (text: string): string[] =>
  [...text.matchAll(/\s*"((?:[^"]|"")+)"\s*(?=[,\r\n]|$)|[^,\r\n]+/g)]
    .map(([piece, quoted]) => quoted?.replaceAll('""', '"') ?? piece)
    .map((code) => code.trim());
