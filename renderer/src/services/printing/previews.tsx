import { memo, useDeferredValue, useMemo, useState } from 'react';
import { Caption1 } from '@fluentui/react-components';
import urduFontUrl from '@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2?url';
import { printLogoRef, printSignatureRef, useSettings } from '#data/settings/settingsStore';
import { useLoaded } from '#kit/page/useLoaded';
import { sampleDoc, type PrintDoc } from '#shared/printing/document';
import { columnsOf } from '#shared/printing/escpos/receipt';
import { rollOnScreen } from '#shared/printing/escpos/rollOnScreen';
import { urduFont, type Html } from '#shared/printing/html';
import { build, type PrintModel } from '#shared/printing/printModel';
import { regularInvoice } from '#shared/printing/regularInvoice';
import { taxQrValue } from '#shared/printing/taxQr';
import { thermalReceipt } from '#shared/printing/thermalReceipt';
import { formatNum } from '#shared/rules/amounts';
import type { ScreenSettings } from '#shared/settings/settings';
import { useStoredImage } from '../files/storedImages';
import { isThermalTemplate } from './printDocHtml';
import { drawTaxQr } from './printImages';

const ThermalPreview = ({ model }: { model: PrintModel }) => <Markup content={thermalReceipt(model)} />;
const RollPreview = ({ model, settings }: { model: PrintModel; settings: ScreenSettings }) => (
  <Markup content={rollOnScreen(model, columnsOf(settings))} />
);
const RegularPreview = ({ model }: { model: PrintModel }) => <Markup content={regularInvoice(model)} />;

/** The same markup as in print. All text in it is escaped. */
const Markup = ({ content }: { content: Html }) => (
  <div
    style={{ width: '100%', display: 'flex', justifyContent: 'center', alignItems: 'flex-start' }}
    dangerouslySetInnerHTML={{ __html: urduFont(urduFontUrl).markup + content.markup }}
  />
);

/** The statement of a busy account has thousands of lines. Laying them all out would freeze the window for seconds. */
const PREVIEWED_LINES = 200;

/** A document as it would print now: on a receipt printer, or else in the shop's template. */
export function DocumentPreview({ doc, onReceiptPrinter }: { doc: PrintDoc; onReceiptPrinter: boolean }) {
  const settings = useSettings();
  const model = useModel(settings, doc);
  const lines = doc.items.length;
  return (
    <>
      {lines > PREVIEWED_LINES && (
        <Caption1 block align="center" style={{ marginBottom: 8 }}>
          {`The preview shows the first ${PREVIEWED_LINES} of ${formatNum(lines)} lines. All are printed.`}
        </Caption1>
      )}
      {onReceiptPrinter && <RollPreview model={model} settings={settings} />}
      {!onReceiptPrinter &&
        (isThermalTemplate(settings) ? <ThermalPreview model={model} /> : <RegularPreview model={model} />)}
    </>
  );
}

/**
 * A sample in the template that the print settings show, or as the shop's receipt printer prints it. It follows every
 * change of the settings, but never slows down typing.
 */
export function PrintPreview({ onReceiptPrinter }: { onReceiptPrinter: boolean }) {
  return <Sample settings={useDeferredValue(useSettings())} onReceiptPrinter={onReceiptPrinter} />;
}

interface SampleProps {
  settings: ScreenSettings;
  onReceiptPrinter: boolean;
}

const Sample = memo(function Sample({ settings, onReceiptPrinter }: SampleProps) {
  const [doc] = useState(sampleDoc);
  const model = useModel(settings, doc);
  if (onReceiptPrinter) return <RollPreview model={model} settings={settings} />;
  return settings.print.tab === 'thermal' ? <ThermalPreview model={model} /> : <RegularPreview model={model} />;
});

function useModel(settings: ScreenSettings, doc: PrintDoc): PrintModel {
  const logoDataUrl = useStoredImage(printLogoRef(settings));
  const signatureDataUrl = useStoredImage(printSignatureRef(settings));
  const taxQrDataUrl = useLoaded(taxQrValue(settings, doc), drawTaxQr) ?? null;
  return useMemo(
    () => build(settings, doc, { logoDataUrl, signatureDataUrl, taxQrDataUrl }, { mostLines: PREVIEWED_LINES }),
    [settings, doc, logoDataUrl, signatureDataUrl, taxQrDataUrl],
  );
}
