import type { ReactElement } from 'react';
import { deletePartyAction, formatRs, getPartyById, partyRefCount, useFromBooks } from '#data/books';
import { ConfirmDialog, onFirstUse, useLoaded, useTarget, type DialogState } from '#kit';
import { isGmailSendAvailable } from '#services/files';
import type { PartyRow } from '#shared/records/parties';
import { BulkReminderDialog, MessageDialog, PhoneNumberDialog, ReminderDialog } from './MessageDialogs';
import { channelOptions, hasPhone } from './reminders';

// Loaded on first use, as it includes the phone numbering plans of all countries.
const PartyFormDialog = onFirstUse(async () => (await import('#forms/party/PartyFormDialog')).PartyFormDialog);

export type PartyDialog =
  { kind: 'add' | 'remindAll' } | { kind: 'edit' | 'delete' | 'message' | 'remind'; party: PartyRow };

/** The dialogs of the parties page, of which one is open at a time. The page has to render `dialogs`. */
export function usePartyDialogs({ isPhone, onAdded }: { isPhone: boolean; onAdded: (party: PartyRow) => void }) {
  const { target, show, dialog: frame } = useTarget<PartyDialog>();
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
    // Without a number, a message would reach nobody and count as sent.
    const askPhone = <PhoneNumberDialog {...frame} party={party} onUpdated={() => show({ ...shown })} />;
    switch (shown.kind) {
      case 'edit':
        return <PartyFormDialog {...frame} editing={party} />;
      case 'delete':
        return <DeletePartyDialog {...frame} party={party} />;
      case 'message':
        return isPhone || hasPhone(party) ? <MessageDialog {...frame} party={party} /> : askPhone;
      case 'remind':
        if (channelOptions(party).length === 0) return askPhone;
        return <ReminderDialog {...frame} party={party} viaGmail={viaGmail} />;
    }
  };
  return { show, dialogs: target && draw(target) };
}

function DeletePartyDialog({ party, ...frame }: DialogState & { party: PartyRow }) {
  const linked = useLoaded(party.id, partyRefCount) ?? 0;
  const orphans = linked > 0 ? `${linked} linked transactions/cheques will be orphaned. ` : '';
  // Nobody finds the debt again once its party is gone.
  const balance = useFromBooks(() => getPartyById(party.id)?.balance ?? 0, [party.id], 'parties');
  const debt = balance > 0 ? `${party.name} still owes ${formatRs(balance)}. ` : '';
  const credit = balance < 0 ? `You still owe ${party.name} ${formatRs(-balance)}. ` : '';
  return (
    <ConfirmDialog
      {...frame}
      icon="trash"
      title="Delete party?"
      message={`${debt}${credit}${orphans}This will remove ${party.name || 'this party'} and cannot be undone.`}
      onConfirm={() => deletePartyAction(party.id)}
    />
  );
}
