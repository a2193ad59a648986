import { pad2 } from '../erp/values';

/** Today's local date as "DD/MM/YYYY". */
export function todayStr(now = new Date()): string {
  return `${pad2(now.getDate())}/${pad2(now.getMonth() + 1)}/${now.getFullYear()}`;
}

/** What a D/M/Y date sorts by. A text that is no date sorts before every real one. */
export function parseDmy(text: string): number {
  const [day, month, year] = text.split('/').map(Number);
  return new Date(year || 1900, (month || 1) - 1, day || 1).getTime();
}
