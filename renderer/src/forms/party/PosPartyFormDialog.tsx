/*
 * Opens `PartyFieldsDialog` with the till's checks and no party to edit, so it can only add, and
 * hands its own props on unchanged.
 */
import type { SaveRecord } from '#kit';
import type { PartyForm } from '#shared/records/parties';
import { PartyFieldsDialog } from './PartyFieldsDialog';
import type { NewPartyStart } from './partyFields';

interface PosPartyFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  startsWith: NewPartyStart;
  onSave: SaveRecord<PartyForm>;
}

/** Adds a customer in the middle of a sale. */
export function PosPartyFormDialog(props: PosPartyFormDialogProps) {
  return <PartyFieldsDialog place="till" {...props} />;
}
