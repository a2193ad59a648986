import { CardStack } from '../parts/layout';
import { TogglesCard } from '../parts/switches';
import { AppearanceCard } from './AppearanceCard';
import { ResetCard } from './ResetCard';
import { SampleDataCard } from './SampleDataCard';
import { UpdateCard } from './UpdateCard';

export function GeneralSettings() {
  return (
    <CardStack>
      <AppearanceCard />
      <TogglesCard category="general" />
      <SampleDataCard />
      <UpdateCard />
      <ResetCard />
    </CardStack>
  );
}
