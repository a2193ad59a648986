import { makeStyles, tokens } from '@fluentui/react-components';
import { Caption, Panel, Title } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import { useCodeImage } from './codeImages';
import type { LabelChoices, LabelPlan } from './labelPlan';

const useStyles = makeStyles({
  card: { flex: '2 1 420px' },
  labels: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(170px, 1fr))',
    gap: tokens.spacingHorizontalS,
  },
  // Dark on white in every theme, as it is printed.
  label: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: 'center',
    gap: tokens.spacingHorizontalXS,
    boxSizing: 'border-box',
    minWidth: 0,
    padding: tokens.spacingHorizontalS,
    border: '1px solid #d1d1d1',
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: '#fff',
    color: '#111',
    fontSize: tokens.fontSizeBase200,
    lineHeight: tokens.lineHeightBase200,
    textAlign: 'center',
  },
  name: { fontWeight: tokens.fontWeightSemibold },
  bars: { width: '100%', height: '44px' },
  square: { width: '84px', height: '84px', imageRendering: 'pixelated' },
  code: { fontFamily: tokens.fontFamilyMonospace, fontSize: tokens.fontSizeBase100, letterSpacing: '0.12em' },
});

/** The labels as they will be printed. */
export function LabelPreview({ choices, plan }: { choices: LabelChoices; plan: LabelPlan }) {
  const styles = useStyles();
  const { item, code, texts, count } = plan;
  const image = useCodeImage(code);
  const alt = `${code.kind === 'qr' ? 'QR' : 'Barcode'} for ${item.name}`;
  return (
    <Panel className={styles.card} data-tour="barcode-preview">
      <Title>Preview · {counted(count, 'label')}</Title>
      <div className={styles.labels}>
        {Array.from({ length: count }, (_, place) => (
          <div key={place} className={styles.label}>
            {texts.name && <bdi className={styles.name}>{texts.name}</bdi>}
            {image && <img className={styles[image.shape]} src={image.source} alt={alt} />}
            {texts.code && <bdi className={styles.code}>{texts.code}</bdi>}
            {texts.price && <span>{texts.price}</span>}
            {texts.note && <bdi>{texts.note}</bdi>}
          </div>
        ))}
      </div>
      <Caption>
        {choices.type} · {choices.size}
      </Caption>
    </Panel>
  );
}
