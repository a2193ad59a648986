import { makeStyles, tokens } from '@fluentui/react-components';
import { Caption, Panel, Title } from '#kit/page/cards';
import { labelOnScreen } from '#shared/printing/labelPage';
import { counted } from '#shared/rules/counted';
import { useCodeImage } from './codeImages';
import type { LabelChoices, LabelPlan } from './labelPlan';

const useStyles = makeStyles({
  card: { flex: '2 1 420px' },
  labels: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalS },
  // White in every theme, as it is printed, but larger, since the letters of a small label are hard to read on a screen.
  label: {
    zoom: 1.2,
    border: '1px solid #d1d1d1',
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: '#fff',
  },
});

/** The labels as they will be printed. */
export function LabelPreview({ choices, plan }: { choices: LabelChoices; plan: LabelPlan }) {
  const styles = useStyles();
  const { item, code, texts, count } = plan;
  const image = useCodeImage(code);
  const alt = `${code.kind === 'qr' ? 'QR' : 'Barcode'} for ${item.name}`;
  const { markup } = labelOnScreen({ ...texts, image }, choices.size, alt);
  return (
    <Panel className={styles.card} data-tour="barcode-preview">
      <Title>Preview · {counted(count, 'label')}</Title>
      <div className={styles.labels}>
        {Array.from({ length: count }, (_, place) => (
          // All text in it is escaped.
          <div key={place} className={styles.label} dangerouslySetInnerHTML={{ __html: markup }} />
        ))}
      </div>
      <Caption>
        {choices.type} · {choices.size}
      </Caption>
    </Panel>
  );
}
