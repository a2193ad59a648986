/*
 * Renders one step of the onboarding as a list item that is a button over its full width. The
 * caller decides the state, the position and what a click does; the row keeps no state of its own.
 * The state picks the badge, the colours of the bubble and whether a check mark replaces the
 * number. The position decides which halves of the connecting line are drawn, so that the rows
 * placed below each other form one track.
 */
import { Badge, makeStyles, mergeClasses, tokens, type BadgeProps } from '@fluentui/react-components';
import { CheckmarkRegular } from '@fluentui/react-icons';
import type { OnboardingStep } from '#data/onboarding/onboarding';
import { useT } from '#data/translations/useT';
import { Chevron, LINE } from '#kit';
import { Caption } from '#kit/page/cards';

/**
 * These names are also keys of BADGES and of the bubble styles, so a new state needs an entry in
 * both.
 */
type StepState = 'done' | 'active' | 'pending';

const BADGES: Record<StepState, { text: string; color: BadgeProps['color'] }> = {
  done: { text: 'Completed', color: 'success' },
  active: { text: 'In Progress', color: 'brand' },
  pending: { text: 'Pending', color: 'informative' },
};

/** Each row draws half of the line to the next bubble, because the rows may differ in height. */
const JOINT = {
  content: '""',
  position: 'absolute',
  width: '2px',
  height: 'calc(50% - 14px)',
  backgroundColor: tokens.colorNeutralStroke2,
} as const;

/**
 * The joints are placed against the track, which therefore is positioned and stretched to the
 * row's height. The 14px in their height are half of the 28px bubble: in a track 68px high, each
 * joint is 34 - 14 = 20px long and ends at the bubble's edge. Whoever resizes the bubble has to
 * change both.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalM,
    width: '100%',
    minHeight: '68px',
    padding: `0 ${tokens.spacingHorizontalS}`,
    border: 'none',
    backgroundColor: 'transparent',
    color: 'inherit',
    fontFamily: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  divided: { borderBottom: LINE },
  track: { position: 'relative', alignSelf: 'stretch', display: 'grid', placeItems: 'center', flexShrink: 0 },
  fromLast: { '::before': { ...JOINT, top: 0 } },
  toNext: { '::after': { ...JOINT, bottom: 0 } },
  bubble: {
    display: 'grid',
    placeItems: 'center',
    width: '28px',
    height: '28px',
    borderRadius: tokens.borderRadiusCircular,
    fontSize: tokens.fontSizeBase300,
    fontWeight: tokens.fontWeightSemibold,
  },
  done: { backgroundColor: tokens.colorStatusSuccessBackground3, color: tokens.colorNeutralForegroundOnBrand },
  active: { backgroundColor: tokens.colorBrandBackground, color: tokens.colorNeutralForegroundOnBrand },
  pending: { backgroundColor: tokens.colorNeutralBackground4, color: tokens.colorNeutralForeground3 },
  text: { flex: '1 1 0', minWidth: 0, padding: `${tokens.spacingVerticalSNudge} 0` },
  title: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: tokens.spacingHorizontalS,
    fontSize: tokens.fontSizeBase400,
    lineHeight: '24px',
    fontWeight: tokens.fontWeightSemibold,
  },
});

interface StepRowProps {
  step: OnboardingStep;
  /**
   * Counts from zero: the bubble shows index + 1, and the row with 0 gets no line upwards.
   */
  index: number;
  state: StepState;
  /**
   * The last row has neither a line downwards nor a border below it.
   */
  isLast: boolean;
  onOpen: () => void;
}

export function StepRow({ step, index, state, isLast, onOpen }: StepRowProps) {
  const styles = useStyles();
  const t = useT();
  const { text, color } = BADGES[state];
  return (
    <li>
      <button type="button" className={mergeClasses(styles.row, !isLast && styles.divided)} onClick={onOpen}>
        <span className={mergeClasses(styles.track, index > 0 && styles.fromLast, !isLast && styles.toNext)}>
          <span className={mergeClasses(styles.bubble, styles[state])}>
            {state === 'done' ? <CheckmarkRegular /> : index + 1}
          </span>
        </span>
        <span className={styles.text}>
          <span className={styles.title}>
            {t(step.title)}
            <Badge appearance="tint" color={color}>
              {t(text)}
            </Badge>
          </span>
          <Caption>{step.description}</Caption>
        </span>
        <Chevron />
      </button>
    </li>
  );
}
