import { formatDMY, timeStr } from '#shared/rules/dates';

/** The format of the service's times: UTC, without a time zone in the text. */
const SERVICE_TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d(\.\d+)?$/;

/** A moment as day and time on this computer's clock; empty for what is none. */
export function fmt(value: string | number): string {
  const date = new Date(typeof value === 'string' && SERVICE_TIME.test(value) ? `${value.replace(' ', 'T')}Z` : value);
  return Number.isNaN(date.getTime()) ? '' : `${formatDMY(date)} ${timeStr(date)}`;
}

export function formatUnixSeconds(value: unknown): string | undefined {
  const seconds = Number(value);
  return (seconds > 0 && fmt(seconds * 1000)) || undefined;
}
