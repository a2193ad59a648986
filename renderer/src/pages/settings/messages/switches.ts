/*
 * Describes the switches for message recipients and message content as data, one list for each of
 * two cards in TransactionMessageSettings.
 */
import type { Check } from '../parts/switches';

/**
 * The keys share the tm_ prefix with the automatic message rows, so a new key must differ from
 * those too.
 */
export const RECIPIENTS: readonly Check[] = [
  {
    key: 'tm_toParty',
    label: 'Send Message to Party',
    words: 'customer supplier sms whatsapp',
    info: 'Message the party when a transaction is saved',
  },
  {
    key: 'tm_update',
    label: 'Send Transaction Update Message',
    words: 'edit change sms whatsapp',
    info: 'Message the party again when a transaction is edited',
  },
  {
    key: 'tm_self',
    label: 'Send Message Copy to Self',
    words: 'own number sms whatsapp',
    info: 'Also receive a copy of every message sent',
  },
];

/**
 * As in the list above, the words name sms and whatsapp because the labels mention neither.
 */
export const CONTENT: readonly Check[] = [
  {
    key: 'tm_balance',
    label: 'Party Current Balance in Message',
    words: 'due outstanding sms whatsapp',
    info: "Include the party's running balance",
  },
  {
    key: 'tm_weblink',
    label: 'Web invoice link in Message',
    words: 'online bill url sms whatsapp',
    info: 'Include a link to view the invoice online',
  },
];
