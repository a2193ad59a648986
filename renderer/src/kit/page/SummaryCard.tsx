/*
 * Shows a total under its label, with the parts that make it up in a wrapping line below. The
 * amounts arrive as finished text and nothing is added up here, so the caller has to keep `value`
 * and `subs` in step. `Figure` shrinks a long total to the width of the card.
 */
import { makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { Figure } from './Figure';
import { CARD } from '../theme/card';

interface SummaryCardProps {
  label: string;
  value: string;
  /**
   * Colours the total alone; when absent, the colour from `Figure`'s own styles stays.
   */
  valueColor?: string;
  /** The parts that make up the value. */
  subs?: readonly { label: string; value: string }[];
}

const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalXXS,
    flexShrink: 0,
    minWidth: 0,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
    ...CARD,
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
    overflowWrap: 'anywhere',
  },
  subs: { display: 'flex', flexWrap: 'wrap', columnGap: tokens.spacingHorizontalL },
  subValue: { color: tokens.colorNeutralForeground1, fontWeight: tokens.fontWeightSemibold },
});

/** The total of a list, on a card above it. */
export function SummaryCard({ label, value, valueColor, subs = [] }: SummaryCardProps) {
  const styles = useStyles();
  // The labels of `subs` serve as React keys and must differ.
  return (
    <div className={styles.card} data-tour="summary">
      <span>{label}</span>
      <Figure text={value} color={valueColor} />
      {subs.length > 0 && (
        <div className={styles.subs}>
          {subs.map((sub) => (
            <span key={sub.label}>
              {sub.label}: <strong className={styles.subValue}>{sub.value}</strong>
            </span>
          ))}
        </div>
      )}
    </div>
  );
}
