/*
 * Decides which usage events and parameters may be recorded. A table lists the known events with
 * the type and limits of each parameter, and sanitizeAnalyticsParams holds an event against it,
 * returning what passed and the names of what didn't. An unknown event is turned down as a whole,
 * while a bad parameter costs just itself.
 */
import { lookUp } from '#basics/lookUp';
import { TAX_AUTHORITIES } from '#shared/settings/settings';

/**
 * Both limits apply to texts alone, and one that is left out allows anything. For numbers and
 * booleans the type is the whole check.
 */
interface Parameter {
  type: 'number' | 'string' | 'boolean';
  oneOf?: readonly string[];
  maxLength?: number;
}

/** All that is ever recorded. None of it names a person, a shop or an item. */
const ANALYTICS_EVENTS: Record<string, { description: string; params: Record<string, Parameter> }> = {
  app_open: { description: 'The main screen has started and shown its first page', params: {} },
  login: { description: 'A user signed in', params: {} },
  sale_completed: {
    description: 'A checkout sale was completed and posted',
    params: { value: { type: 'number' }, currency: { type: 'string', maxLength: 3 }, item_count: { type: 'number' } },
  },
  sync_finished: {
    description: 'A cloud sync cycle finished',
    params: { entities_pushed: { type: 'number' }, had_error: { type: 'boolean' } },
  },
  tax_authority_submit_result: {
    description: 'A sale invoice was submitted to a tax authority',
    params: {
      authority: { type: 'string', oneOf: TAX_AUTHORITIES },
      status: { type: 'string', oneOf: ['synced', 'failed'] },
    },
  },
  print_receipt: {
    description: 'A receipt was printed',
    params: { channel: { type: 'string', oneOf: ['thermal', 'regular'] } },
  },
  screen_view: {
    description: 'The user moved to a top-level page',
    params: { screen_name: { type: 'string', maxLength: 60 } },
  },
};

interface CleanedEvent {
  ok: boolean;
  params: Record<string, unknown>;
  droppedKeys: string[];
  reason?: string;
}

/** Keeps only the parameters that the event declares, in the types that it declares. Texts are never shortened. */
export function sanitizeAnalyticsParams(eventName: string, rawParams: Record<string, unknown> = {}): CleanedEvent {
  const event = lookUp(ANALYTICS_EVENTS, eventName);
  if (!event)
    return { ok: false, params: {}, droppedKeys: Object.keys(rawParams), reason: `unknown event "${eventName}"` };
  const isAllowed = ([name, value]: [string, unknown]): boolean => {
    // Without an entry in the table, or with another type, a value is dropped: '5' isn't turned
    // into 5, and null fits no type.
    const allowed = lookUp(event.params, name);
    if (!allowed || typeof value !== allowed.type) return false;
    if (typeof value !== 'string') return true;
    // A currency of 'PKRS' has 4 characters where 3 are allowed, so the whole parameter goes, not
    // just its last letter.
    return (allowed.oneOf?.includes(value) ?? true) && value.length <= (allowed.maxLength ?? Infinity);
  };
  const given = Object.entries(rawParams);
  return {
    ok: true,
    params: Object.fromEntries(given.filter(isAllowed)),
    droppedKeys: given.filter((entry) => !isAllowed(entry)).map(([name]) => name),
  };
}
