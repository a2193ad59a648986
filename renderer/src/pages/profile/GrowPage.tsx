/*
 * Looks up the screen for a navigation key and, where the table has none, shows a placeholder
 * panel under the given title.
 */
import type { ComponentType } from 'react';
import { makeStyles } from '@fluentui/react-components';
import { PeopleRegular } from '@fluentui/react-icons';
import type { NavKey } from '#data/navigation/nav';
import { ProfileManager } from './business/ProfileManager';
import { MarketingTools } from './marketing/MarketingTools';
import { Caption, IconTile, PageTitle, Panel, Row, Stack } from '#kit/page/cards';
import { OnlineStore, WhatsAppBot } from './showcase/showcases';

/**
 * Partial, because not every navigation key has a screen here, so a lookup can give undefined. A
 * key added to this table shows its screen instead of the placeholder, with no change to GrowPage.
 */
const SCREENS: Partial<Record<NavKey, ComponentType>> = {
  'profile-manager': ProfileManager,
  marketing: MarketingTools,
  'online-store': OnlineStore,
  'whatsapp-bot': WhatsAppBot,
};

const useStyles = makeStyles({ page: { maxWidth: '1040px' } });

/** A screen of the section "Grow Your Business". */
export function GrowPage({ growKey, title }: { growKey: NavKey; title?: string }) {
  const styles = useStyles();
  const Screen = SCREENS[growKey];
  // The title isn't passed on, so a screen from the table has to bring its own heading.
  if (Screen) return <Screen />;
  // An empty title falls back to "Grow" as well, not just a missing one.
  return (
    <Stack className={styles.page}>
      <SectionHead title={title || 'Grow'} subtitle="Coming soon." />
      <Panel>
        <Row>
          <IconTile icon={<PeopleRegular />} color="blue" />
          This tool is on the way.
        </Row>
      </Panel>
    </Stack>
  );
}

function SectionHead({ title, subtitle }: { title: string; subtitle?: string }) {
  return (
    <div data-tour="grow-content">
      <PageTitle>{title}</PageTitle>
      {subtitle && <Caption>{subtitle}</Caption>}
    </div>
  );
}
