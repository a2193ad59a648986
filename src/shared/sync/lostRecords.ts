// Whoever restores the cloud service from a copy of its folder takes it back to an earlier day. The shop's tills still
// have what it has lost since, and send that once more. This file holds what both sides have to agree on.

import { isPlainObject } from '../settings/merge';

/** What the service has lost, in an answer to a till that has heard more than the service knows of. */
export interface CloudLoss {
  /** The last stamp before the loss. */
  since: string;
  /** Up to here no stamp is the service's own. Each loss has another one. */
  until: string;
  /** The id of the last record before the loss. Later ones were given out again. */
  last_id: number;
}

/** The loss that an answer tells of, if there is one. */
export function lossIn(answer: Readonly<Record<string, unknown>>): CloudLoss | null {
  const { lost } = answer;
  if (!isPlainObject(lost)) return null;
  const { since, until, last_id } = lost;
  return typeof since === 'string' && typeof until === 'string' && typeof last_id === 'number'
    ? { since, until, last_id }
    : null;
}

/** A record as the service has it after the loss, for a till to compare with its own. */
export interface HeldRecord {
  id: number;
  /** The id that it had before the loss, if a till has sent it again. */
  was: number | null;
  /** The record from before the loss in whose place it was sent. */
  replaces: number | null;
  gone: 0 | 1;
  /** The list that it comes down in. The payments of a document come in the document's. */
  list: string;
  stamp: string;
  /** The stamp of the version that it is in. */
  version: string;
}

/** A stamp of the service's clock. Other times are those of a till. */
export const STAMP = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{6}$/;

const PREFIX = 'lost:';

/** Begins the `client_uid` under which every till sends a lost record. Its former id follows. */
export const lostNames = ({ since }: Pick<CloudLoss, 'since'>): string => `${PREFIX}${since}:`;

export const isLostName = (clientUid: unknown): clientUid is string =>
  typeof clientUid === 'string' && clientUid.startsWith(PREFIX);

/** The id that the record had. The service gives it back, so that tills that were off meanwhile still know the record. */
export function lostIdIn(clientUid: unknown): number | null {
  const id = isLostName(clientUid) ? Number(clientUid.slice(clientUid.lastIndexOf(':') + 1)) : 0;
  return Number.isSafeInteger(id) && id > 0 ? id : null;
}

/** Stands in `edited_from` of a version that the service had and has lost. */
export const LOST_VERSION = 'lost';
