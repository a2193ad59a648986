import type { Navigate } from '#data/navigation/nav';
import { useResponsiveLayout } from '#kit';
import { PartiesPageDesktop } from './PartiesPageDesktop';
import { PartiesPageMobile } from './PartiesPageMobile';
import { usePartyDialogs } from './PartyDialogs';
import { useStatement } from './Statement';
import { usePartiesScreen } from './usePartiesScreen';

/** Every customer and supplier with their balance, and the statement of the selected one. */
export function PartiesPage({ onNavigate }: { onNavigate: Navigate }) {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const screen = usePartiesScreen(isPhone);
  const statement = useStatement(screen.party);
  const { show, dialogs } = usePartyDialogs({ isPhone, onAdded: screen.showAdded });
  const Layout = isPhone ? PartiesPageMobile : PartiesPageDesktop;
  return (
    <>
      <Layout screen={screen} statement={statement} show={show} onNavigate={onNavigate} />
      {statement.dialogs}
      {dialogs}
    </>
  );
}
