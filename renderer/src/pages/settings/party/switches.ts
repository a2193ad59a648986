/*
 * Lists the check box rows of the party card in the order in which `Checks` shows them. The
 * `pt_reminder` row also decides whether `PartySettings` shows the reminder controls below.
 */
import type { Check } from '../parts/switches';

export const PARTY_CHECKS: readonly Check[] = [
  {
    key: 'pt_grouping',
    label: 'Party Grouping',
    words: 'customer supplier group',
    info: 'Organize parties into groups',
  },
  {
    key: 'pt_shipping',
    label: 'Shipping Address',
    words: 'delivery ship to',
    info: 'Add a separate shipping address to parties',
  },
  {
    key: 'pt_status',
    label: 'Manage Party Status',
    words: 'active inactive customer supplier',
    info: 'Mark parties as active/inactive',
  },
  {
    key: 'pt_reminder',
    label: 'Enable Payment Reminder',
    words: 'due overdue collect remind',
    info: 'Remind parties about upcoming dues',
  },
];
