/*
 * Lays out the print settings in two panes, controls on one side and a sample invoice on the
 * other. The panes share no props: the controls write to the settings store, and the preview is
 * told only whether to imitate the receipt printer. Stacking the panes is decided in two ways, by
 * the width of the page's container and by the phone layout, with the same styles for both.
 */
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useSettings } from '#data/settings/settingsStore';
import { useLoaded, useResponsiveLayout } from '#kit';
import { Caption } from '#kit/page/cards';
import { FitPreview, PrintPreview, printingService } from '#services/printing';
import { ContentControls } from './ContentControls';
import { TemplateControls } from './TemplateControls';

/**
 * Used twice in `controls`, as padding and as an equal negative margin, so the two cancel out and
 * the cards keep their place. Change it only here, or they drift apart.
 */
const OUTLINE = tokens.spacingHorizontalSNudge;

/** Below this width the two panes are placed below each other, as on a phone. */
const NARROW = '@container (max-width: 615px)';
/**
 * The stacked styles are constants because each is used twice: under the `NARROW` query and as a
 * phone class. Block display with automatic height lets the panes grow with their content.
 */
const STACKED_PANES = { display: 'block', height: 'auto' } as const;
/**
 * Undoes the outline's margin and padding, and stops the controls from scrolling by themselves,
 * since the stacked panes no longer have a fixed height to scroll within.
 */
const STACKED_CONTROLS = { minWidth: 0, maxWidth: 'none', margin: 0, padding: 0, overflowY: 'visible' } as const;
/**
 * The sample takes its height from the space left in this pane. Stacked, the pane has no
 * full-height parent to stretch to, so it needs a height of its own.
 */
const STACKED_PREVIEW = { minWidth: 0, height: '380px', marginTop: tokens.spacingVerticalM } as const;

/**
 * `page` is the container that the `NARROW` query measures. It has to be a separate element around
 * the panes, because an element cannot be styled by a query on its own size.
 */
const useStyles = makeStyles({
  page: { height: '100%', containerType: 'inline-size' },
  panes: { display: 'flex', gap: tokens.spacingHorizontalM, height: '100%', [NARROW]: STACKED_PANES },
  controls: {
    position: 'relative',
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    flex: '1 1 420px',
    boxSizing: 'border-box',
    minWidth: '300px',
    maxWidth: '640px',
    // Leaves room for the outline that marks a row found by the search, without moving the cards.
    margin: `calc(-1 * ${OUTLINE})`,
    padding: OUTLINE,
    overflowY: 'auto',
    [NARROW]: STACKED_CONTROLS,
  },
  preview: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalS,
    flex: '1 1 360px',
    boxSizing: 'border-box',
    minWidth: '300px',
    padding: tokens.spacingHorizontalM,
    overflow: 'hidden',
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
    [NARROW]: STACKED_PREVIEW,
  },
  phonePanes: STACKED_PANES,
  phoneControls: STACKED_CONTROLS,
  phonePreview: STACKED_PREVIEW,
  head: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: tokens.spacingHorizontalM,
  },
  title: { flexShrink: 0, fontSize: tokens.fontSizeBase200, textTransform: 'uppercase' },
  sample: { flex: 1, minHeight: 0 },
  foot: { textAlign: 'center' },
});

/** How documents are printed, beside a sample that shows each change at once. */
export function PrintSettings() {
  const styles = useStyles();
  // The phone classes come last in `mergeClasses`, where the later class wins, so a phone gets
  // stacked panes even if the container is wider than 615px.
  const isPhone = useResponsiveLayout().layout === 'phone';
  const { tab } = useSettings().print;
  // Undefined until the lookup has finished, and also if there is no such printer, so the preview
  // starts with the general rendering. The lookup function is defined outside the component and so
  // stays the same between renders.
  const receiptPrinter = useLoaded(true, findReceiptPrinter);
  // Needs both the thermal tab and a found printer. As a constant it also lets TypeScript know,
  // where the caption reads `receiptPrinter.name`, that the printer is defined.
  const onReceiptPrinter = tab === 'thermal' && receiptPrinter !== undefined;
  return (
    <div className={styles.page}>
      <div className={mergeClasses(styles.panes, isPhone && styles.phonePanes)}>
        <div className={mergeClasses(styles.controls, isPhone && styles.phoneControls)}>
          <TemplateControls />
          <ContentControls />
        </div>
        <section aria-label="Live Preview" className={mergeClasses(styles.preview, isPhone && styles.phonePreview)}>
          <div className={styles.head}>
            <b className={styles.title}>Live Preview</b>
            <Caption>Sample invoice — updates as you change settings</Caption>
          </div>
          <div role="img" aria-label="Sample invoice" className={styles.sample}>
            <FitPreview>
              <PrintPreview onReceiptPrinter={onReceiptPrinter} />
            </FitPreview>
          </div>
          <div className={styles.foot}>
            <Caption>
              {onReceiptPrinter
                ? `As “${receiptPrinter.name}” prints it. A receipt printer has letters of its own, so the themes and the scale don't change it.`
                : 'This rendering reflects Print settings — the same settings apply to printed transactions, party statements, and the POS receipt.'}
            </Caption>
          </div>
        </section>
      </div>
    </div>
  );
}

/** The one that the receipts go to, if the shop has registered one. */
const findReceiptPrinter = () => printingService.receiptPrinterFor({ isFromTill: true });
