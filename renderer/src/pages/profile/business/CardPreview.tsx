/*
 * Draws the business card from the values it is given and opens a dialog to share it as text or as
 * a picture. The preview, the shared text and the picture come from the same card object, so they
 * follow the same edits. The only state held here is whether the dialog is open.
 */
import { useState } from 'react';
import { Button, Divider, Text, makeStyles, tokens } from '@fluentui/react-components';
import { BuildingRegular, ChatRegular, SendRegular, ShareRegular } from '@fluentui/react-icons';
import { ShareDialog } from '#services/printing/ShareDialog';
import { Panel, Row, Stack } from '#kit/page/cards';
import { renderBusinessCard, type BusinessCard } from './businessCard';
import { LogoTile } from './LogoTile';
import { DEFAULT_NAME, cardFileName, cardText } from './profile';

/**
 * The order here is the order on the card. The "as const" keeps the field names as literals, so
 * that card[field] is checked against BusinessCard.
 */
const LINES = [
  ['address', BuildingRegular],
  ['phone', ChatRegular],
  ['email', SendRegular],
] as const;

/**
 * The card drops its own padding and clips its overflow, so that the coloured head reaches the
 * rounded edges. In the lines, "pre-line" keeps the line breaks of an address typed over several
 * rows.
 */
const useStyles = makeStyles({
  card: { gap: 0, padding: 0, overflow: 'hidden' },
  head: {
    padding: `${tokens.spacingVerticalXL} ${tokens.spacingHorizontalL}`,
    color: tokens.colorNeutralForegroundStaticInverted,
  },
  name: { overflowWrap: 'anywhere' },
  body: { padding: tokens.spacingHorizontalL },
  line: { alignItems: 'flex-start', whiteSpace: 'pre-line' },
  icon: { flexShrink: 0, fontSize: tokens.fontSizeBase500, color: tokens.colorNeutralForeground3 },
});

/** The business card as the fields stand, saved or not. */
export function CardPreview({ card }: { card: BusinessCard }) {
  const styles = useStyles();
  const [isSharing, setSharing] = useState(false);
  // Empty fields lose their whole line, icon included, whereas an empty name is replaced by
  // DEFAULT_NAME. The picture is passed as a function, so rendering the preview doesn't draw it.
  return (
    <Panel aria-label="Business Card" className={styles.card}>
      <Row className={styles.head} style={{ backgroundColor: card.color }}>
        <LogoTile logo={card.logo} name={card.name} size={54} color="rgba(255,255,255,0.22)" />
        <div>
          <Text block size={400} weight="bold" className={styles.name}>
            {card.name || DEFAULT_NAME}
          </Text>
          <Text size={200}>Business Card</Text>
        </div>
      </Row>
      <Stack className={styles.body}>
        {LINES.filter(([field]) => card[field]).map(([field, Icon]) => (
          <Row key={field} className={styles.line}>
            <Icon className={styles.icon} />
            <bdi>{card[field]}</bdi>
          </Row>
        ))}
        <Divider />
        <Button appearance="outline" icon={<ShareRegular />} onClick={() => setSharing(true)}>
          Share Card
        </Button>
      </Stack>
      <ShareDialog
        open={isSharing}
        onOpenChange={setSharing}
        subject="business card"
        text={cardText(card)}
        imageName={cardFileName(card.name)}
        imageFactory={() => renderBusinessCard(card)}
      />
    </Panel>
  );
}
