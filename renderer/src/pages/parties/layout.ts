import type { Navigate } from '#data/navigation/nav';
import type { PartyDialog } from './PartyDialogs';
import type { StatementState } from './Statement';
import type { PartiesScreen } from './usePartiesScreen';

export const ADD_PARTY = 'Add Party';

/** The props of both layouts of the parties page. */
export interface PartiesLayoutProps {
  screen: PartiesScreen;
  statement: StatementState;
  show: (dialog: PartyDialog) => void;
  onNavigate: Navigate;
}
