/*
 * Describes the marketing tools as data: how each looks as a card, and what its dialog asks. Cards
 * and dialogs are joined by the tool's key, which the page also uses to find the action that runs
 * on submit. Small builders make the fields that several dialogs share, so that their keys stay
 * the same wherever an action reads them.
 */
import {
  ArrowReplyAllRegular,
  ChatRegular,
  GiftRegular,
  PeopleTeamRegular,
  PersonArrowBackRegular,
  SendRegular,
  TagRegular,
  TimerRegular,
  type FluentIcon,
} from '@fluentui/react-icons';
import type { ActionDialogField } from '#kit';
import type { DialogAccent } from '#kit/dialogs/FormDialog';
import type { TileColor } from '#kit/page/cards';

/**
 * A key added here needs an entry in `TOOL_DIALOGS`, or the code doesn't compile. A card missing
 * from `MARKETING_TOOLS` raises no such error. In `actionOf`, a key other than `offers` gets the
 * action that prepares a message.
 */
export type ToolKey = 'greet' | 'campaign' | 'offers' | 'custom' | 'reviews' | 'winback' | 'flashsale' | 'referral';

export interface MarketingTool {
  key: ToolKey;
  title: string;
  desc: string;
  /**
   * The component itself, not an element. The page renders it once for the card and again for the
   * dialog.
   */
  icon: FluentIcon;
  tile: TileColor;
  /**
   * Left out for a tool that can be used. When set, the card has a badge and a disabled button,
   * and the dialog isn't opened.
   */
  comingSoon?: boolean;
}

/**
 * The cards appear in this order.
 */
export const MARKETING_TOOLS: readonly MarketingTool[] = [
  {
    key: 'greet',
    title: 'Send Greetings',
    desc: 'Wish customers on festivals and birthdays to keep them coming back.',
    icon: GiftRegular,
    tile: 'gold',
  },
  {
    key: 'campaign',
    title: 'WhatsApp / SMS Campaign',
    desc: 'Blast a promotion to your whole customer list in a single tap.',
    icon: ChatRegular,
    tile: 'green',
    comingSoon: true,
  },
  {
    key: 'offers',
    title: 'Promotional Offers',
    desc: 'Create discount coupons and limited-time deals that drive sales.',
    icon: TagRegular,
    tile: 'blue',
  },
  {
    key: 'custom',
    title: 'Custom Message',
    desc: 'Compose and schedule a tailored message to a chosen segment.',
    icon: SendRegular,
    tile: 'purple',
  },
  {
    key: 'reviews',
    title: 'Ask for Google Reviews',
    desc: 'Send a one-tap review link and turn happy customers into public ratings.',
    icon: ArrowReplyAllRegular,
    tile: 'teal',
  },
  {
    key: 'winback',
    title: 'Win Back Inactive Customers',
    desc: "Re-engage customers who haven't bought in a while with a targeted nudge.",
    icon: PersonArrowBackRegular,
    tile: 'red',
  },
  {
    key: 'flashsale',
    title: 'Flash Sale Countdown',
    desc: 'Create a time-boxed deal that drives urgency for a few hours or days.',
    icon: TimerRegular,
    tile: 'gold',
  },
  {
    key: 'referral',
    title: 'Referral Program',
    desc: 'Reward customers who bring in a friend with a discount for both.',
    icon: PeopleTeamRegular,
    tile: 'green',
  },
];

/**
 * Spread as it is into `ActionDialog`, so the member names must match that component's props.
 * Leave `title` out where it isn't needed: an explicit `undefined` would still replace the tool's
 * own title.
 */
interface ToolDialogConfig {
  /** Where the tool's own one doesn't fit. */
  title?: string;
  subtitle: string;
  accent: DialogAccent;
  primaryLabel: string;
  /**
   * Actions pick values by field key: `code`, `discount` and `validity` for an offer, `message`
   * and `channel` for a message. Renaming one of these keys here means renaming it in the action
   * too.
   */
  fields: ActionDialogField[];
}

/**
 * The first entry is the one preselected, because `select` falls back to `options[0]`.
 */
const AUDIENCES = ['All Customers', 'Regular Customers', 'Wholesale', 'Inactive Customers'];
/** For the owner to replace. */
const REVIEW_LINK = 'https://g.page/r/YOUR-REVIEW-LINK';

/**
 * `value` must be one of `options`, which the types don't check. Win-back passes "60+ days" to
 * start on the second choice instead of "30+ days".
 */
const select = (key: string, label: string, options: string[], value = options[0]): ActionDialogField => ({
  key,
  label,
  type: 'select',
  options,
  value,
});

/**
 * The key is fixed because the sending action reads `message`. The field is required, so the
 * custom tool, which starts with an empty text, needs something typed.
 */
const message = (value: string, label = 'Message'): ActionDialogField => ({
  key: 'message',
  label,
  type: 'message',
  value,
  required: true,
});

/**
 * The value is text even for a number, and the offer's action converts it with `Number`, where an
 * empty text gives 0. Flash sale spreads this field and adds `required`.
 */
const discount = (value: string): ActionDialogField => ({
  key: 'discount',
  label: 'Discount %',
  type: 'number',
  value,
  noNegative: true,
});

/**
 * The ready-made messages are fixed texts that repeat their dialog's defaults: flash sale starts
 * at 20 percent and "24 hours", and its announcement names both. Change a default and its text
 * together.
 */
export const TOOL_DIALOGS: Record<ToolKey, ToolDialogConfig> = {
  greet: {
    subtitle: 'Wish your customers on a special occasion',
    accent: 'amber',
    primaryLabel: 'Send Greetings',
    fields: [
      select('occasion', 'Occasion', ['Eid Mubarak', 'Happy New Year', 'Birthday', 'Independence Day']),
      { ...select('audience', 'Audience', AUDIENCES), hint: 'Who receives this greeting.' },
      message('Wishing you and your family a joyful celebration!'),
    ],
  },
  campaign: {
    subtitle: 'Blast a promotion to your customer list',
    accent: 'green',
    primaryLabel: 'Schedule Campaign',
    fields: [
      { key: 'channel', label: 'Channel', type: 'chips', value: 'WhatsApp', options: ['WhatsApp', 'SMS', 'Both'] },
      select('audience', 'Audience', AUDIENCES),
      message('Big weekend sale — up to 20% off. Visit us today!'),
    ],
  },
  offers: {
    title: 'Create Promotional Offer',
    subtitle: 'Set up a discount coupon or limited-time deal',
    accent: 'blue',
    primaryLabel: 'Create Offer',
    fields: [
      { key: 'code', label: 'Coupon Code', value: 'SAVE10', required: true, hint: 'Shown to customers at checkout.' },
      discount('10'),
      { key: 'validity', label: 'Valid Till', type: 'date', hint: 'Leave blank for no expiry.', span: 2 },
    ],
  },
  custom: {
    subtitle: 'Compose a tailored message for a segment',
    accent: 'blue',
    primaryLabel: 'Schedule Message',
    fields: [select('segment', 'Segment', AUDIENCES), { ...message(''), placeholder: 'Type your message…' }],
  },
  reviews: {
    subtitle: 'Turn happy customers into public ratings',
    accent: 'green',
    primaryLabel: 'Send Review Requests',
    fields: [
      {
        ...select('audience', 'Audience', ['Recent Customers', 'All Customers', 'Regular Customers']),
        hint: 'Best sent within a day or two of purchase.',
      },
      {
        ...message(
          `Thanks for shopping with us! Could you spare 30 seconds to leave us a Google review? ${REVIEW_LINK}`,
        ),
        // Gives a complaint as long as the placeholder link is anywhere in the text, whatever else
        // was edited, and `undefined` once it is replaced or removed. The default text and this
        // check use the same constant, so they can't drift apart.
        problem: (text) =>
          text.includes(REVIEW_LINK)
            ? `Put the link to your own Google reviews in the place of ${REVIEW_LINK}`
            : undefined,
      },
    ],
  },
  winback: {
    subtitle: "Re-engage customers who haven't bought in a while",
    accent: 'red',
    primaryLabel: 'Send Win-Back Offer',
    fields: [
      select('inactiveFor', 'Inactive For', ['30+ days', '60+ days', '90+ days'], '60+ days'),
      select('incentive', 'Incentive', [
        '10% off next order',
        '15% off next order',
        'Free delivery',
        'Bonus loyalty points',
      ]),
      message("We miss you! Here's 10% off your next order — come see what's new."),
    ],
  },
  flashsale: {
    subtitle: 'Create urgency with a time-boxed deal',
    accent: 'amber',
    primaryLabel: 'Launch Flash Sale',
    fields: [
      { ...discount('20'), required: true },
      select('duration', 'Duration', ['2 hours', '6 hours', '24 hours', '48 hours'], '24 hours'),
      message('⚡ Flash Sale! 20% off everything for the next 24 hours only.', 'Announcement'),
    ],
  },
  referral: {
    subtitle: 'Reward customers who bring in a friend',
    accent: 'green',
    primaryLabel: 'Activate Referral Program',
    fields: [
      { key: 'referrerReward', label: 'Referrer Gets', value: 'Rs 200 credit', required: true },
      { key: 'friendReward', label: 'Friend Gets', value: '10% off first order', required: true },
      message('Refer a friend and you both get rewarded! Share your code with them today.', 'Invite Message'),
    ],
  },
};
