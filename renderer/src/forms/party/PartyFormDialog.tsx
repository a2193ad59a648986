import { PARTIES, createPartyAction, getPartyById, newestOf, updatePartyAction } from '#data/books';
import type { PartyForm, PartyRow } from '#shared/records/parties';
import { PartyFieldsDialog } from './PartyFieldsDialog';
import { partyChangesOf, type NewPartyStart } from './partyFields';

interface PartyFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The party to change; a new one is added without it. */
  editing?: PartyRow;
  /** The first texts of a new party. */
  startsWith?: NewPartyStart;
  /** Hears of the party as it is stored. The dialog itself shows no toast. */
  onSaved?: (party: PartyRow) => void;
}

/** Adds or edits a customer or supplier. It closes when the party is stored, and keeps what was typed when it isn't. */
export function PartyFormDialog({ editing, onSaved, ...frame }: PartyFormDialogProps) {
  const saveParty = async (form: PartyForm, opened?: PartyRow): Promise<boolean> => {
    const isStored = await (opened
      ? updatePartyAction(opened.id, partyChangesOf(opened, form))
      : createPartyAction(form));
    if (!isStored) return false;
    const party = opened ? getPartyById(opened.id) : newestOf(PARTIES, ({ name }) => name === form.name);
    if (party) onSaved?.(party);
    return true;
  };
  return <PartyFieldsDialog place="office" {...frame} editing={editing} onSave={saveParty} />;
}
