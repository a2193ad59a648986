/*
 * Shows the marketing figures above a grid of tool cards, and opens the dialog of the tool that is
 * chosen. A click on a card either announces that the tool is still to come or makes it the
 * target, which puts its dialog on the screen. Submitting hands the dialog's values to the tool's
 * action and then draws the page again, so that the count of offers is current.
 */
import { useReducer } from 'react';
import { Badge, Button, Text, makeStyles, tokens } from '@fluentui/react-components';
import { ChevronRightRegular, PeopleRegular, PersonArrowBackRegular, TagRegular } from '@fluentui/react-icons';
import { PARTIES, txnCountForParty, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ActionDialog, notify, useResponsiveLayout, useTarget } from '#kit';
import { Caption, Columns, IconTile, Panel, Row, Stack, Title } from '#kit/page/cards';
import { OFFERS, actionOf } from './actions';
import { MARKETING_TOOLS, TOOL_DIALOGS, type MarketingTool } from './tools';

/**
 * Each `key` names a member of the object that `Figures` computes. `as const` keeps the keys
 * literal, so that `figures[key]` is type-checked.
 */
const MARKETING_STATS = [
  { key: 'reach', label: 'Customers Reached', icon: <PeopleRegular />, tile: 'green' },
  { key: 'inactive', label: 'Inactive Customers', icon: <PersonArrowBackRegular />, tile: 'red' },
  { key: 'offers', label: 'Active Offers', icon: <TagRegular />, tile: 'gold' },
] as const;

const useStyles = makeStyles({
  tool: { alignItems: 'flex-start', cursor: 'pointer', ':hover': { boxShadow: tokens.shadow8 } },
  description: { flexGrow: 1, color: tokens.colorNeutralForeground2 },
});

/** Ready-made messages to customers, each of which the user finishes in WhatsApp. */
export function MarketingTools() {
  const { target: tool, show, dialog } = useTarget<MarketingTool>();
  // `OFFERS` is a plain array that changes in place, which React can't notice. Counting up forces
  // the render that reads its length again.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const open = (chosen: MarketingTool): void =>
    chosen.comingSoon ? notify(`${chosen.title} is coming soon.`) : show(chosen);

  // The dialog's configuration is spread after `title`, so its own title wins where it has one:
  // the offers card says "Promotional Offers", its dialog "Create Promotional Offer". The `key`
  // gives each tool a new dialog, without values left from another tool.
  return (
    <Stack data-tour="grow-content">
      <Figures offers={OFFERS.length} />
      <Columns least={260}>
        {MARKETING_TOOLS.map((one) => (
          <ToolCard key={one.key} tool={one} onOpen={() => open(one)} />
        ))}
      </Columns>
      {tool && (
        <ActionDialog
          key={tool.key}
          title={tool.title}
          {...TOOL_DIALOGS[tool.key]}
          {...dialog}
          icon={<tool.icon />}
          successMessage={actionOf(tool.key).successMessage}
          onSubmit={async (values) => {
            // When the action fails, the error leaves this handler and the redraw is skipped.
            // After a first noted offer the count goes from 2 to 3.
            await actionOf(tool.key).run(values);
            redraw();
          }}
        />
      )}
    </Stack>
  );
}

/** Customers are counted for those who may view them. */
function Figures({ offers }: { offers: number }) {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const mayCount = usePermissions().canView('parties');
  const figures = useFromBooks(
    () => {
      const customers = PARTIES.filter(({ type }) => type === 'customer');
      // Inactive means without a single transaction, however long ago the others bought. With five
      // customers, two of whom have none, the figures are 5 and 2.
      const inactive = customers.filter(({ id }) => txnCountForParty(id) === 0).length;
      return { reach: customers.length, inactive, offers };
    },
    [offers],
    'parties',
    'ledger',
  );
  return (
    <Columns least={isPhone ? 768 : 200}>
      {MARKETING_STATS.filter(({ key }) => mayCount || key === 'offers').map(({ key, label, icon, tile }) => (
        <Panel key={key} aria-label={label}>
          <Row>
            <IconTile icon={icon} color={tile} />
            <div>
              <Caption>{label}</Caption>
              <Text size={600} weight="bold">
                {figures[key]}
              </Text>
            </div>
          </Row>
        </Panel>
      ))}
    </Columns>
  );
}

/**
 * The button has no handler of its own: its click, from the mouse or the keyboard, bubbles to the
 * panel. For a tool still to come the button is disabled, but a click elsewhere on the card still
 * calls `onOpen`, which shows the notice.
 */
function ToolCard({ tool, onOpen }: { tool: MarketingTool; onOpen: () => void }) {
  const styles = useStyles();
  const { title, desc, tile, comingSoon } = tool;
  return (
    // A click on the button inside also reaches this handler.
    <Panel aria-label={title} className={styles.tool} onClick={onOpen}>
      <Row>
        <IconTile icon={<tool.icon />} color={tile} />
        <div>
          <Title>{title}</Title>
          {comingSoon && (
            <Badge appearance="tint" color="warning">
              Coming Soon
            </Badge>
          )}
        </div>
      </Row>
      <Text className={styles.description}>{desc}</Text>
      <Button
        appearance="primary"
        disabled={comingSoon}
        icon={comingSoon ? undefined : <ChevronRightRegular />}
        iconPosition="after"
      >
        {comingSoon ? 'Coming Soon' : 'Use'}
      </Button>
    </Panel>
  );
}
