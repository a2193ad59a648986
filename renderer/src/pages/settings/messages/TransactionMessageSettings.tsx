/*
 * Draws the settings for messages about transactions in two columns: switches in the first, a
 * sample message with its preview in the second. The switches are described as data, partly here
 * and partly in ./switches, and Checks draws them. The transaction type is read from the settings
 * store and written back on each choice. The sample text comes from constants that both the
 * message box and the preview bubble use, so the two show the same lines.
 */
import { Button, Text, makeStyles, tokens } from '@fluentui/react-components';
import { AttachRegular, CheckmarkCircleFilled } from '@fluentui/react-icons';
import { setVal, useSettings } from '#data/settings/settingsStore';
import { Dropdown, LINE, SETTING_ROW, SimplePlaceholderDialog, useTarget } from '#kit';
import { Card, CardColumns, Line } from '../parts/layout';
import { Checks, type Check } from '../parts/switches';
import { CONTENT, RECIPIENTS } from './switches';

/**
 * These rows have no words or info, unlike the lists in ./switches; their short labels stand in a
 * grid with as many columns of at least 150px as fit.
 */
const AUTO_MSG_ROWS: readonly Check[] = [
  { key: 'tm_sales', label: 'Sales' },
  { key: 'tm_purchase', label: 'Purchase' },
  { key: 'tm_salesReturn', label: 'Sales Return' },
  { key: 'tm_purchaseReturn', label: 'Purchase Return' },
  { key: 'tm_paymentIn', label: 'Payment In' },
  { key: 'tm_paymentOut', label: 'Payment Out' },
  { key: 'tm_saleOrder', label: 'Sale Order' },
  { key: 'tm_purchaseOrder', label: 'Purchase Order' },
  { key: 'tm_estimate', label: 'Estimate' },
  { key: 'tm_proforma', label: 'Proforma Invoice' },
  { key: 'tm_challan', label: 'Delivery Challan' },
  { key: 'tm_cancelled', label: 'Cancelled Invoice' },
];

/**
 * The selected text is saved as txnType, so these strings are stored values as well as labels.
 */
const TXN_TYPES = ['Sales Transaction', 'Purchase Transaction', 'Payment In', 'Payment Out'];

const GREETING = ['Thanks for your purchase with us!!', 'Purchase Details:'];
/**
 * The sample has to add up: 792 less 300 received leaves a balance of 492. The total balance
 * doesn't follow from the other three.
 */
const FIGURES = ['Invoice Amount: 792', 'Received: 300', 'Balance: 492', 'Total Balance: 800'];

/**
 * Spread first in each style below, so that a later property can replace one of these: box sets
 * its own padding and bubble its own radius.
 */
const BLOCK = {
  padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
  borderRadius: tokens.borderRadiusMedium,
};

/**
 * The columns ask for 400px and 260px. With a 12px gap that makes 672px, which fits the 760px of
 * CardColumns; the 88px left over are split 3 to 2, giving about 453px and 295px. In less than
 * 672px the second column wraps below the first. Both set their own flex, as CardColumns sizes
 * only direct sections and these are divs.
 */
const useStyles = makeStyles({
  wide: { display: 'flex', flexDirection: 'column', gap: tokens.spacingHorizontalM, flex: '3 1 400px', minWidth: 0 },
  narrow: { flex: '2 1 260px', minWidth: 0 },
  message: { display: 'flex', flexDirection: 'column', gap: tokens.spacingHorizontalS },
  channel: {
    ...BLOCK,
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    marginTop: tokens.spacingVerticalS,
    border: LINE,
  },
  tick: { flexShrink: 0, color: '#25D366', fontSize: tokens.fontSizeBase500 },
  login: { marginInlineStart: 'auto' },
  kinds: { display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(150px, 1fr))' },
  box: { ...BLOCK, display: 'grid', gap: tokens.spacingHorizontalS, padding: tokens.spacingHorizontalS, border: LINE },
  shaded: { ...BLOCK, backgroundColor: tokens.colorNeutralBackground3 },
  bordered: { ...BLOCK, border: LINE },
  // The speech bubble has a light background in every theme, so its text is always dark.
  bubble: { ...BLOCK, borderRadius: tokens.borderRadiusXLarge, backgroundColor: '#DCF8C6', color: '#1B1B1B' },
  attached: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalSNudge,
    marginBottom: tokens.spacingVerticalSNudge,
    fontWeight: tokens.fontWeightSemibold,
  },
});

/**
 * The text is the key, so no line may occur twice in one call. The preview passes both lists
 * together, so their six lines must all differ.
 */
const linesOf = (lines: readonly string[]) => lines.map((line) => <div key={line}>{line}</div>);

export function TransactionMessageSettings() {
  const styles = useStyles();
  const { vals } = useSettings();
  const login = useTarget();
  return (
    <CardColumns>
      <div className={styles.wide}>
        <Card title="Select Message Type:">
          <div {...SETTING_ROW} className={styles.channel}>
            <CheckmarkCircleFilled className={styles.tick} />
            <Text weight="semibold">Send via Personal WhatsApp</Text>
            <Button appearance="outline" size="small" className={styles.login} onClick={() => login.show()}>
              Login
            </Button>
          </div>
        </Card>
        <Card title="Message Recipient Settings:">
          <Checks rows={RECIPIENTS} />
        </Card>
        <Card title="Message Content:">
          <Checks rows={CONTENT} />
          <Line>
            <Text weight="semibold">Send Automatic Message for:</Text>
          </Line>
          <div className={styles.kinds}>
            <Checks rows={AUTO_MSG_ROWS} />
          </div>
        </Card>
      </div>
      <div className={styles.narrow}>
        <Card>
          <div className={styles.message}>
            <Line>
              <span>Transaction Type :</span>
              <Dropdown
                size="small"
                aria-label="Transaction Type"
                options={TXN_TYPES}
                value={vals.txnType}
                onChange={(type) => setVal('txnType', type)}
              />
            </Line>
            <Text align="center" weight="semibold">
              Edit Message
            </Text>
            <div className={styles.box}>
              <div className={styles.shaded}>{linesOf(GREETING)}</div>
              <div className={styles.bordered}>{linesOf(FIGURES)}</div>
            </div>
            <Text align="center" weight="semibold">
              Message Preview
            </Text>
            <div className={styles.bubble}>
              <div className={styles.attached}>
                <AttachRegular />
                Transaction Image Attached
              </div>
              {linesOf([...GREETING, ...FIGURES])}
            </div>
          </div>
        </Card>
      </div>
      <SimplePlaceholderDialog
        {...login.dialog}
        title="WhatsApp Login"
        description="Scanning a QR code to link a personal WhatsApp account requires a live WhatsApp Web session, which isn't available in this build yet."
      />
    </CardColumns>
  );
}
