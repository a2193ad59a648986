import type { SaveRecord } from '#kit';
import type { PartyForm } from '#shared/records/parties';
import { PartyFieldsDialog } from './PartyFieldsDialog';

interface PosPartyFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onSave: SaveRecord<PartyForm>;
}

/** Adds a customer in the middle of a sale. */
export function PosPartyFormDialog(props: PosPartyFormDialogProps) {
  return <PartyFieldsDialog place="till" {...props} />;
}
