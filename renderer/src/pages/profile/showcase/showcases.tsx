// Products that the maker offers to build for a shop: an example of each, and a way to ask for one.
import type { ReactNode } from 'react';
import { Text, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import {
  CallRegular,
  ChatRegular,
  FlowchartRegular,
  PlugConnectedRegular,
  ServerRegular,
  SparkleRegular,
} from '@fluentui/react-icons';
import { ReasonButton, useResponsiveLayout } from '#kit';
import { OUTSIDE_ADDRESSES } from '#services/account';
import { buildWhatsAppUrl } from '#services/files';
import { Caption, CardHead, Columns, PageTitle, Panel, Row, Stack } from '#kit/page/cards';
import { openLink } from './openLink';
import { StorePreview } from './StorePreview';

/**
 * Both write buttons of the store page start from this text: the one in the hero panel and the one
 * in the contact panel that Showcase puts at the bottom.
 */
const STORE_REQUEST = "Hi, I'd like an online store built for my business.";
/**
 * Stands in two places when contactNumber is empty: as the text of the contact panel, and as the
 * reason on the call and write buttons.
 */
const NO_NUMBER = "The TAVO team's contact number isn't set up in this copy of TAVO.";
const BOT_REQUEST = "Hi, I'd like a WhatsApp bot built for my business.";

/**
 * The key serves as React key in WhatsAppBot, so it has to be unique. `as const` keeps each `tile`
 * a literal such as 'green' instead of widening it to string, and WhatsAppBot hands it on as the
 * colour of the card head.
 */
const WHATSAPP_BOT_FEATURES = [
  {
    key: 'meta',
    title: 'Official Meta API',
    desc: 'Built on the official WhatsApp Business Platform — verified green tick, no ban risk, no third-party workarounds.',
    icon: <PlugConnectedRegular />,
    tile: 'green',
  },
  {
    key: 'gui',
    title: 'Drag-and-Drop Flow Builder',
    desc: 'Design conversation flows, quick replies and catalogues with an amazing no-code GUI — no developer needed to make a change.',
    icon: <FlowchartRegular />,
    tile: 'blue',
  },
  {
    key: 'ai',
    title: 'AI-Powered Conversations',
    desc: 'Train a custom AI model on your business — it answers product questions, takes orders and hands off to a human when it should.',
    icon: <SparkleRegular />,
    tile: 'purple',
  },
  {
    key: 'deploy',
    title: 'Custom Deployment',
    desc: 'Shared, dedicated or on-premise deployment options, tuned to your volume, data residency and uptime needs.',
    icon: <ServerRegular />,
    tile: 'gold',
  },
] as const;

/**
 * The page scrolls by itself with its scrollbar hidden, and its children may not shrink: they keep
 * their height and overflow into the scroll. In a banner the words ask for 320px, so the buttons
 * wrap below them where both do not fit.
 */
const useStyles = makeStyles({
  page: { height: '100%', overflowY: 'auto', scrollbarWidth: 'none', '& > *': { flexShrink: 0 } },
  banner: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  hero: {
    padding: `${tokens.spacingVerticalXL} ${tokens.spacingHorizontalXXL}`,
    border: 'none',
    backgroundImage: `linear-gradient(120deg, ${tokens.colorBrandBackground}, ${tokens.colorBrandBackgroundPressed})`,
    color: tokens.colorNeutralForegroundOnBrand,
  },
  words: { flex: '1 1 320px', gap: tokens.spacingHorizontalXS },
  centred: { textAlign: 'center' },
  wholeWidth: { width: '100%', '& > *': { flex: '1 1 auto', whiteSpace: 'nowrap' } },
});

/**
 * Passes its hero panel as children, so it stands above the preview. The hero has contact buttons
 * of its own, with other labels than the pair in the contact panel but the same request text.
 */
export function OnlineStore() {
  const styles = useStyles();
  return (
    <Showcase previewUrl={OUTSIDE_ADDRESSES.storePreviewUrl} offer="a store" requestText={STORE_REQUEST}>
      <Panel className={mergeClasses(styles.banner, styles.hero)}>
        <Stack className={styles.words}>
          <PageTitle>Get your own online store</PageTitle>
          We design and host a mobile-friendly storefront for your business — you just tell us what you sell. Below is a
          live example of a store we've built.
        </Stack>
        <ContactButtons call="Call Us" write="Request a Store" requestText={STORE_REQUEST} />
      </Panel>
    </Showcase>
  );
}

/**
 * Has no contact buttons among its children, so a shop asks for the bot through the contact panel
 * of Showcase alone.
 */
export function WhatsAppBot() {
  return (
    <Showcase previewUrl={OUTSIDE_ADDRESSES.whatsAppBotPreviewUrl} offer="a WhatsApp bot" requestText={BOT_REQUEST}>
      <Columns least={260}>
        {WHATSAPP_BOT_FEATURES.map(({ key, title, desc, icon, tile }) => (
          <Panel key={key}>
            <CardHead icon={icon} color={tile} title={title} />
            <Caption>{desc}</Caption>
          </Panel>
        ))}
      </Columns>
    </Showcase>
  );
}

interface ShowcaseProps {
  previewUrl: string;
  /** The offered product: "a store". */
  offer: string;
  /**
   * The message that the WhatsApp button starts with. The call button makes no use of it.
   */
  requestText: string;
  /** Stands above the preview. */
  children: ReactNode;
}

/**
 * The frame that both offers share: the children, the preview, then the contact panel. The offer
 * is put into the middle of a sentence, so it needs its article: "a store" gives "to get a store
 * built for you".
 */
function Showcase({ previewUrl, offer, requestText, children }: ShowcaseProps) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  // An empty number swaps the sentence for NO_NUMBER. The `bdi` around a number keeps its digits
  // and signs in order when the text beside it runs from right to left.
  const { contactNumber } = OUTSIDE_ADDRESSES;
  return (
    <Stack data-tour="grow-content" className={styles.page}>
      {children}
      <StorePreview url={previewUrl} />
      <Panel aria-label="Talk to us" className={styles.banner}>
        <Stack className={mergeClasses(styles.words, isPhone && styles.centred)}>
          <Text weight="bold" align={isPhone ? 'center' : 'start'}>
            Talk to us
          </Text>
          <Caption>
            {contactNumber ? (
              <>
                Reach the TAVO team directly at <bdi>{contactNumber}</bdi> to get {offer} built for you.
              </>
            ) : (
              NO_NUMBER
            )}
          </Caption>
        </Stack>
        <ContactButtons call="Call" write="WhatsApp" requestText={requestText} />
      </Panel>
    </Stack>
  );
}

/**
 * Only the labels and the request text differ between the places that use these buttons; what a
 * click does comes from useContactActions. On a phone the two buttons share the full width of the
 * row.
 */
function ContactButtons({ call, write, requestText }: { call: string; write: string; requestText: string }) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const { callContact, whatsAppContact } = useContactActions(requestText);
  // Gives the reason text for an empty number and `false` for a number that is set, so `false`
  // here means that there is nothing to explain.
  const whyNot = OUTSIDE_ADDRESSES.contactNumber === '' && NO_NUMBER;
  return (
    <Row className={isPhone ? styles.wholeWidth : undefined}>
      <ReasonButton icon={<CallRegular />} whyNot={whyNot} onClick={callContact}>
        {call}
      </ReasonButton>
      <ReasonButton appearance="primary" icon={<ChatRegular />} whyNot={whyNot} onClick={whatsAppContact}>
        {write}
      </ReasonButton>
    </Row>
  );
}

/**
 * Reads the number on each render but builds a link only on a click. Both actions end in openLink,
 * which returns nothing, so the buttons can't tell whether a program opened.
 */
function useContactActions(requestText: string) {
  const phone = OUTSIDE_ADDRESSES.contactNumber;
  return {
    // The number goes in as it is configured: '123' gives 'tel:123'.
    callContact: () => openLink(`tel:${phone}`),
    whatsAppContact: () => openLink(buildWhatsAppUrl({ phone, text: requestText })),
  };
}
