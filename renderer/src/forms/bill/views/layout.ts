import { makeStyles, tokens } from '@fluentui/react-components';
import { LINE, windowUpTo } from '#kit';

/**
 * For a screen that has room for the whole bill. The item table then takes the height that is left and scrolls by
 * itself, so that the totals stay in sight. On a smaller screen the bill scrolls as one page.
 */
export const ROOMY = '@container (min-width: 900px) and (min-height: 460px)';

/** Where the parts of a bill are on its screen. */
export const useBillLayout = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    height: '100%',
    minWidth: 0,
    containerType: 'size',
    // On a large screen an item's figures would stand too far from its name.
    width: '100%',
    maxWidth: '1600px',
    marginInline: 'auto',
  },
  // Only this part scrolls. The search box above it and the footer beneath it stay in sight.
  regions: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalS,
    flex: '1 1 0',
    minHeight: 0,
    marginTop: tokens.spacingVerticalSNudge,
    paddingBottom: tokens.spacingVerticalS,
    overflowY: 'auto',
  },
  rowLine: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalL },
  totalQty: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  lower: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'start',
    justifyContent: 'space-between',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
    [ROOMY]: { flexWrap: 'nowrap' },
  },
  // Tab leads from the rows to the bill's own boxes first.
  extras: {
    order: -1,
    display: 'grid',
    gap: tokens.spacingHorizontalSNudge,
    flex: '1 1 260px',
    minWidth: 0,
    maxWidth: '420px',
    [ROOMY]: { flexGrow: 0 },
  },
  tiles: { display: 'flex', flexDirection: 'column', gap: tokens.spacingHorizontalXS, minWidth: 0 },
  footer: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXXL}`,
    flexShrink: 0,
    paddingTop: tokens.spacingVerticalS,
    borderTop: LINE,
  },
  receivable: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase400,
  },
  grandTotal: {
    color: tokens.colorNeutralForeground1,
    fontSize: tokens.fontSizeHero800,
    lineHeight: tokens.lineHeightHero800,
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  wait: { color: tokens.colorNeutralForeground3 },
  // Most answers come at once, and nobody needs to read of those.
  waitText: {
    animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
    animationDelay: '500ms',
    animationDuration: '200ms',
    animationFillMode: 'both',
  },
  buttons: { display: 'flex', gap: tokens.spacingHorizontalS, flexGrow: 1, justifyContent: 'flex-end' },
  button: {
    whiteSpace: 'nowrap',
    [windowUpTo(600)]: { minWidth: 0, paddingInline: tokens.spacingHorizontalM },
  },
  save: { minWidth: '120px', [windowUpTo(600)]: { flexGrow: 1 } },
});
