/*
 * Shows one of two states, chosen by a flag in the settings: an offer to connect, or the facts
 * with buttons to manage and disconnect. Connecting opens the outside address and then stores the
 * flag, and disconnecting clears it. The component reads the flag through useSettings, so a saved
 * change is what switches the view, not local state.
 */
import type { ReactElement } from 'react';
import { Badge, Button, Divider, Text, makeStyles, tokens } from '@fluentui/react-components';
import { BuildingRegular, OpenRegular, ShieldCheckmarkRegular } from '@fluentui/react-icons';
import { useSettings } from '#data/settings/settingsStore';
import { TONES, useAction, notifyWhenFailed } from '#kit';
import { GoogleGlyph } from '#kit/controls/GoogleGlyph';
import { OUTSIDE_ADDRESSES } from '#services/account';
import { openExternal } from '#services/files';
import { Caption, Columns, IconTile, Panel, Row, Title } from '#kit/page/cards';
import { DEFAULT_NAME } from './profile';
import { saveVals } from './saving';

/**
 * The heading asks for 220px and takes what is left of the row. When there is less room, the badge
 * or button wraps below it.
 */
const useStyles = makeStyles({
  heading: { flex: '1 1 220px', minWidth: 0 },
  fact: {
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
  },
});

/** Leads to the shop's listing on Google. "Connected" is only a note on this device: no account is linked. */
export function GoogleBusinessProfileCard({ businessName }: { businessName: string }) {
  const styles = useStyles();
  // Compared with true itself, so a setting that was never stored counts as not connected.
  const isConnected = useSettings().vals.googleBusinessConnected === true;
  // Without an address, both buttons that open Google are disabled and a caption says why.
  // Disconnect stays usable, since it only changes a setting.
  const isSetUp = OUTSIDE_ADDRESSES.googleBusinessUrl !== '';
  // Covers connecting only. The buttons for managing and disconnecting call their functions
  // directly and don't change "busy".
  const { busy, run } = useAction();
  // The connect button uses disabledFocusable, so it keeps the keyboard focus when it turns busy
  // after a press.
  return (
    <Panel aria-label="Google Business Profile">
      <Row wrap>
        <IconTile icon={<GoogleGlyph size={22} />} />
        <div className={styles.heading}>
          <Title>Google Business Profile</Title>
          <Caption>
            {isConnected
              ? `Linked to ${businessName || 'your business'} on Google`
              : 'Sync your verified listing — reviews, hours and location.'}
          </Caption>
          {!isSetUp && <Caption>The link to Google isn't set up in this copy of TAVO.</Caption>}
        </div>
        {isConnected ? (
          <Badge appearance="tint" color="success" size="large" icon={<ShieldCheckmarkRegular />}>
            Connected
          </Badge>
        ) : (
          <Button
            appearance="primary"
            icon={<GoogleGlyph size={16} />}
            disabledFocusable={busy || !isSetUp}
            onClick={() => void run(connect)}
          >
            {busy ? 'Connecting…' : 'Connect Google Business Profile'}
          </Button>
        )}
      </Row>
      {isConnected && (
        <>
          <Divider />
          <Columns least={200}>
            <Fact label="Business name" icon={<BuildingRegular fontSize={20} />} value={businessName || DEFAULT_NAME} />
            <Fact
              label="Listing"
              icon={<ShieldCheckmarkRegular fontSize={20} color={TONES.green} />}
              value="Linked on this device"
            />
          </Columns>
          <Row wrap>
            <Button icon={<OpenRegular />} disabled={!isSetUp} onClick={() => void openGoogle()}>
              Manage on Google
            </Button>
            <Button onClick={() => void disconnect()}>Disconnect</Button>
          </Row>
        </>
      )}
    </Panel>
  );
}

function Fact({ label, icon, value }: { label: string; icon: ReactElement; value: string }) {
  return (
    <Row className={useStyles().fact}>
      <span>{icon}</span>
      <div>
        <Caption>{label}</Caption>
        <Text weight="semibold">{value}</Text>
      </div>
    </Row>
  );
}

/**
 * The order matters: the flag is stored only once the address has opened. If opening fails,
 * openGoogle has already told the user, and the card stays as it was.
 */
async function connect(): Promise<void> {
  if (await openGoogle()) await saveVals({ googleBusinessConnected: true }, 'Connected to Google Business Profile');
}

/**
 * Clears the flag in the settings and sends nothing to Google.
 */
const disconnect = () => saveVals({ googleBusinessConnected: false }, 'Google Business Profile disconnected');

/**
 * Answers whether the address opened, and shows a notice if it didn't. That is why connect can
 * test the result, while the manage button can ignore it.
 */
const openGoogle = (): Promise<boolean> =>
  notifyWhenFailed(openExternal(OUTSIDE_ADDRESSES.googleBusinessUrl), 'Could not open Google Business Profile');
