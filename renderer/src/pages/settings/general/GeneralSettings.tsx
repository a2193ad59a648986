import { CardStack } from '../parts/layout';
import { TogglesCard } from '../parts/switches';
import { AppearanceCard } from './AppearanceCard';

export function GeneralSettings() {
  return (
    <CardStack>
      <AppearanceCard />
      <TogglesCard category="general" />
    </CardStack>
  );
}
