import { z } from 'zod';
import { messageOf } from '#basics/errors';
import { isNameIn } from '#basics/isNameIn';
import type { HostBackupSettings } from '#shared/backup/backups';
import { KEPT_DRAFT } from '#shared/drafts/drafts';
import { checkValues } from '#shared/erp/checks/checkWrite';
import { storedDocument } from '#shared/erp/checks/documents';
import { HISTORY_TABLES } from '#shared/erp/history';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { ConnectionType } from '#shared/printing/printers';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
import { isPlainObject, type SettingsPatch } from '#shared/settings/merge';
import { withoutBadValues } from '#shared/settings/readSettings';
import type { HostSettings } from '#shared/settings/settings';
import type { ArgsOf, OneWayChannel, RequestChannel } from './channels';

/** A channel by which pages call. */
export type CallChannel = RequestChannel | OneWayChannel;

/** For a call whose values aren't of the types that its channel declares. No page of the program sends one. */
export const MAKES_NO_SENSE =
  'Nothing was done, as what this page has sent makes no sense. Load it anew, then try again.';

/** In letters. The host keeps some of these texts, and no name, number, path or id is as long. */
const LONGEST = 10_000;
const textOr = (otherwise?: string) =>
  z.string(otherwise).max(LONGEST, 'One of these texts is too long. Shorten it, then try again.');
const text = textOr();
const filled = text.min(1, "This isn't complete. Open it again, and fill in its fields.");
/** The books keep thousands of these. */
const writeId = text.max(100);
/** A file, a page, a message or an address. Whoever keeps one looks at its size. */
const content = z.string();
/** A page to open, or a message to a customer: one of 8000 letters in Urdu has as many. */
const address = z.string().max(50_000, 'This message is too long to be sent by a link. Shorten it, then try again.');
const number = z.number();
const flag = z.boolean();
const bytes = z.custom<Uint8Array>((value) => value instanceof Uint8Array);
/** A receipt of 20 lines in Urdu has 50 KB. A printer can be busy for days with what a page may send at once. */
const receipt = bytes.refine(
  ({ length }) => length <= 2_000_000,
  'This is too long for a receipt printer. Print it as a page, on another printer.',
);

/** JSON knows no undefined, and makes null of a number that couldn't be read. */
const optional = <Form extends z.ZodType>(form: Form) => form.nullish().transform((value) => value ?? undefined);
const orNull = <Form extends z.ZodType>(form: Form) => form.nullish().transform((value) => value ?? null);

const filters = optional(z.array(z.object({ name: text, extensions: z.array(text) })));
const printer = z.object({ id: text, connectionType: z.custom<ConnectionType>(isText), address: text });
const pageOptions = z.object({
  pageSize: optional(z.union([text, z.object({ width: number, height: number })])),
  landscape: optional(flag),
  deviceName: optional(text),
  saveAs: optional(text),
});
const email = z.object({ to: text, subject: text, text: content });
const backup = z.union([z.object({ id: text }), z.object({ filePath: text }), z.object({ uploadId: text })]);
const role = z.object({ localId: filled, name: filled, description: text, permissions: filled });

/** The books name the fault in a sentence of their own. */
const write = z.custom<ErpWriteOp>(isPlainObject).transform((op, { addIssue }) => {
  try {
    return checkValues(op);
  } catch (error) {
    addIssue(messageOf(error));
    return z.NEVER;
  }
});
/** Settings that can't be read are left out, as a page may have them from an older file. */
const settings = z.custom<SettingsPatch<HostSettings>>(isPlainObject).transform(withoutBadValues);
/** When the last backup was made, and how that went, only the host knows. */
const backupSettings = z
  .custom<Partial<HostBackupSettings>>(isPlainObject)
  .transform(({ lastBackupAt: _at, lastBackupResult: _result, ...backup }): Partial<HostBackupSettings> => {
    const { backup: good } = withoutBadValues({ backup });
    return isPlainObject(good) ? good : {};
  });

/** What calls take, one form for each value. The others take none. */
const FORMS = {
  'permissions:check': [text],
  'permissions:request': [text],

  'files:pick': [optional(z.object({ filters, multiple: optional(flag) }))],
  'files:pickImages': [optional(z.object({ multiple: optional(flag) }))],
  'files:pickAttached': [z.enum(['image', 'document'])],
  'files:pickSaveLocation': [optional(z.object({ defaultPath: optional(text), filters }))],
  'files:readAsBase64': [text],
  'files:writeBase64': [text, content],
  'files:saveStoredImage': [content, text, text],
  'files:readStoredImageAsDataUrl': [text],

  'printing:addPrinter': [
    z.object({
      name: textOr('Printer name is required'),
      connectionType: z.custom<ConnectionType>(isText),
      address: textOr('Printer address is required'),
      isDefault: optional(flag),
    }),
  ],
  'printing:removePrinter': [text],
  'printing:sendReceiptsTo': [text],
  'printing:testConnection': [printer],
  'printing:printReceipt': [printer.pick({ id: true }), receipt, optional(text)],
  'printing:printRawToOsPrinter': [text, receipt],
  'printing:printDocument': [
    z.object({ silent: optional(flag), deviceName: optional(text), printBackground: optional(flag) }),
  ],
  'printing:printToPdfBuffer': [pageOptions],
  'printing:printReportHtml': [content, optional(pageOptions), optional(text)],
  'printing:printTestPage': [optional(text)],
  'printing:noteDue': [
    z.object({
      label: text,
      docKey: z.enum([...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS]),
      ref: text,
      isFromTill: optional(flag),
      savedAt: optional(number),
      received: optional(number),
    }),
  ],
  'printing:giveUp': [z.array(text), optional(text)],
  'printing:forgetMissing': [z.array(text)],

  'bluetooth:scan': [optional(z.object({ timeoutMs: optional(number) }))],

  'notifications:show': [z.object({ title: text, body: text, silent: optional(flag) })],

  'share:revealInFolder': [text],
  'share:openExternal': [address],

  'reminders:add': [
    z.object({
      title: text,
      body: text,
      at: z.union([text, number]),
      repeat: optional(z.enum(['none', 'daily', 'weekly', 'monthly'])),
    }),
  ],
  'reminders:cancel': [text],

  'shortcuts:updateBinding': [text, textOr('accelerator must be a string, e.g. "CmdOrCtrl+N"')],
  'shortcuts:addBinding': [z.object({ label: text, navKey: text, accelerator: text })],
  'shortcuts:removeBinding': [text],

  'settings:set': [settings],

  'erp:hydrate': [optional(number)],
  'erp:historyKeys': [
    z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('all') }),
      z.object({ kind: z.literal('party'), partyId: number }),
      z.object({ kind: z.literal('sale'), ref: text }),
      z.object({ kind: z.literal('lastTillSale') }),
    ]),
  ],
  'erp:historySlice': [
    z.enum(HISTORY_TABLES),
    z.union([z.array(number).readonly(), z.object({ from: number, to: number })]),
  ],
  'erp:largestSaleNumber': [text],
  'erp:itemNames': [storedDocument],
  'erp:write': [write, optional(number), optional(writeId)],
  'erp:isStored': [writeId, optional(flag)],
  'erp:countNaming': [z.enum(['item', 'party']), number],
  'erp:reportSale': [text],

  // By this id the document is stored.
  'drafts:keep': [KEPT_DRAFT.omit({ leftBy: true }).extend({ id: writeId })],
  'drafts:drop': [text],
  'drafts:release': [text, optional(text)],
  'drafts:take': [z.object({ place: KEPT_DRAFT.shape.place, authorId: text })],

  'backup:delete': [text],
  'backup:receive': [orNull(text), bytes],
  'backup:describe': [backup],
  'backup:restore': [backup, optional(z.enum(['undo', 'keep']))],
  'backup:setSettings': [backupSettings],
  'backup:revealFolder': [text],

  'email:saveGmailAccount': [z.object({ email: text, appPassword: text })],
  'email:send': [email],
  'email:sendAll': [z.array(email).readonly()],

  'sync:clearSession': [optional(flag)],
  'sync:start': [
    z.object({ token: text, apiKey: optional(text), baseUrl: optional(text), cloudBooks: text.nullish() }),
  ],

  'analytics:track': [text, optional(z.record(z.string(), z.unknown()))],

  'autoUpdate:checkTarget': [text, text],
  'autoUpdate:install': [optional(flag)],
  'autoUpdate:reportActiveSale': [flag],

  'sharedUsers:upsert': [
    z.object({
      ...{ localId: filled, name: filled, phone: text, role: text, username: text, password: text },
      permissions: text.nullable(),
    }),
  ],
  'sharedUsers:remove': [filled],

  'customRoles:upsert': [role, optional(role)],
  'customRoles:remove': [filled],

  'menu:choose': [text],
  'fileDialog:listFolder': [text, text],
  'fileDialog:makeFolder': [text, text, text],
  'fileDialog:answer': [text, z.array(text).max(1000), optional(text)],
  'sitePreviews:canShow': [content, text],
  'secrets:set': [content, orNull(content)],
} satisfies { [C in CallChannel as ArgsOf<C> extends [] ? never : C]: FormsOf<ArgsOf<C>> };

type FormsOf<Args extends unknown[]> = { [Index in keyof Required<Args>]: z.ZodType<Args[Index]> };
type Taken<Forms> = { [Index in keyof Forms]: z.input<Forms[Index]> };

/** Has the compiler refuse a form that doesn't take all that its channel declares. */
const TAKES_ALL: {
  [C in keyof typeof FORMS]: Required<ArgsOf<C>> extends Taken<(typeof FORMS)[C]> ? readonly z.ZodType[] : never;
} = FORMS;

function isText(value: unknown): boolean {
  return typeof value === 'string';
}

/**
 * What a page has sent with a call, in the types that its channel declares and with nothing besides. Fails with a
 * sentence if it is anything else: whoever opens a page's console can send what they like.
 */
export const readSent = (channel: CallChannel, sent: readonly unknown[]): unknown[] =>
  (isNameIn(TAKES_ALL, channel) ? TAKES_ALL[channel] : []).map((form, index) => {
    const { success, data, error } = form.safeParse(sent[index], { error: () => MAKES_NO_SENSE });
    if (success) return data;
    throw new Error(error.issues[0]?.message);
  });
