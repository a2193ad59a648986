import { useState, type ReactElement } from 'react';
import { deletePartyAction, getPartyById, partyRefCount, useFromBooks } from '#data/books';
import { ConfirmDialog, onFirstUse } from '#kit';
import { isGmailSendAvailable } from '#services/files';
import type { PartyRow } from '#shared/records/parties';
import { BulkReminderDialog, MessageDialog, PhoneNumberDialog, ReminderDialog, type Frame } from './MessageDialogs';

// Loaded on first use, as it includes the phone numbering plans of all countries.
const PartyFormDialog = onFirstUse(async () => (await import('#forms/party/PartyFormDialog')).PartyFormDialog);

export type PartyDialog =
  { kind: 'add' | 'remindAll' } | { kind: 'edit' | 'delete' | 'message' | 'askPhone' | 'remind'; party: PartyRow };

/** The dialogs of the parties page, of which one is open at a time. The page has to render `dialogs`. */
export function usePartyDialogs({ isPhone, onAdded }: { isPhone: boolean; onAdded: (party: PartyRow) => void }) {
  // The dialog is kept after closing, because it shows its content until it has faded out.
  const [{ dialog, open }, setState] = useState<{ dialog?: PartyDialog; open: boolean }>({ open: false });
  const show = (next: PartyDialog): void => setState({ dialog: next, open: true });
  // When one dialog opens another, the first one's closing must not close the second.
  const onOpenChange = (isOpen: boolean): void =>
    setState((state) => (state.dialog === dialog ? { dialog, open: isOpen } : state));
  const frame = { open, onOpenChange };
  const viaGmail = !isPhone && isGmailSendAvailable();

  const draw = (shown: PartyDialog): ReactElement => {
    if (!('party' in shown)) {
      return shown.kind === 'add' ? (
        <PartyFormDialog {...frame} onSaved={onAdded} />
      ) : (
        <BulkReminderDialog {...frame} viaGmail={viaGmail} />
      );
    }
    const party = getPartyById(shown.party.id) ?? shown.party;
    switch (shown.kind) {
      case 'edit':
        return <PartyFormDialog {...frame} editing={party} />;
      case 'delete':
        return <DeletePartyDialog {...frame} party={party} />;
      case 'message':
        return <MessageDialog {...frame} party={party} />;
      case 'askPhone':
        return <PhoneNumberDialog {...frame} party={party} onUpdated={() => show({ kind: 'message', party })} />;
      case 'remind':
        return <ReminderDialog {...frame} party={party} viaGmail={viaGmail} />;
    }
  };
  return { show, dialogs: dialog && draw(dialog) };
}

function DeletePartyDialog({ party, ...frame }: Frame & { party: PartyRow }) {
  const linked = useFromBooks(() => partyRefCount(party.id), [party.id], 'ledger', 'nonLedgerDocs', 'cheques');
  const orphans = linked > 0 ? `${linked} linked transactions/cheques will be orphaned. ` : '';
  return (
    <ConfirmDialog
      {...frame}
      icon="trash"
      title="Delete party?"
      message={`${orphans}This will remove ${party.name || 'this party'} and cannot be undone.`}
      confirmLabel="Delete"
      onConfirm={() => deletePartyAction(party.id)}
    />
  );
}
