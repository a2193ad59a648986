import type { Navigate } from '#data/navigation/nav';
import type { PartyDialog } from './PartyDialogs';
import type { StatementState } from './Statement';
import type { PartiesScreen } from './usePartiesScreen';

/** What either layout of the parties page is drawn from. */
export interface PartiesLayoutProps {
  screen: PartiesScreen;
  statement: StatementState;
  show: (dialog: PartyDialog) => void;
  onNavigate: Navigate;
}
