/*
 * Stacks the cards of the general settings page. The sample data card is left out only for a
 * signed-in staff member; with no user in the context it is shown, as it is for a user who is not
 * staff.
 */
import { useContext } from 'react';
import { SignedInUserContext } from '#data/rights/usePermissions';
import { isStaff } from '#shared/permissions/signedIn';
import { CardStack } from '../parts/layout';
import { TogglesCard } from '../parts/switches';
import { AppearanceCard } from './AppearanceCard';
import { ResetCard } from './ResetCard';
import { SampleDataCard } from './SampleDataCard';
import { UpdateCard } from './UpdateCard';

export function GeneralSettings() {
  const user = useContext(SignedInUserContext);
  return (
    <CardStack>
      <AppearanceCard />
      <TogglesCard category="general" />
      {!(user && isStaff(user)) && <SampleDataCard />}
      <UpdateCard />
      <ResetCard />
    </CardStack>
  );
}
