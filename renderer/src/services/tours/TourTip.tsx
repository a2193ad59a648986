/*
 * Draws the tip for one step of a tour as a dialog: which step this is, a button that closes, the
 * text, a dot for each step, and the buttons to move. It keeps no place of its own. The step's
 * index and the position come in by props, and a press goes out through `onGoTo` or `onEnd`, so
 * nothing moves until the owner passes a new `index`. Of the geometry, `tip` becomes the inline
 * style and `beak` a small turned square, while `spot` is left to others.
 */
import type { Ref } from 'react';
import {
  Button,
  Subtitle2,
  Text,
  makeStyles,
  mergeClasses,
  tokens,
  useModalAttributes,
} from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import { useT } from '#data/translations/useT';
import type { TipGeometry } from './placement';
import type { TourStep } from './steps';
import { CARD, LINE } from '#kit';

/**
 * The tip is fixed because `placeTip` reckons `left` and `top` from the window. They arrive as
 * inline style, so a change of step glides by the transition. `CARD` is spread before the colour
 * and the shadow, which therefore win over it. Rows and title may not shrink, so when the tip
 * reaches its `maxHeight` only the body scrolls and the buttons stay in reach.
 */
const useStyles = makeStyles({
  tip: {
    position: 'fixed',
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalS,
    boxSizing: 'border-box',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL} ${tokens.spacingVerticalM}`,
    ...CARD,
    color: tokens.colorNeutralForeground1,
    boxShadow: tokens.shadow28,
    transitionProperty: 'left, top',
    transitionDuration: '0.28s',
    transitionTimingFunction: 'ease',
    animationName: { from: { opacity: 0, transform: 'scale(0.92)' }, to: { opacity: 1, transform: 'scale(1)' } },
    animationDuration: '0.22s',
    '@media (prefers-reduced-motion: reduce)': { transitionDuration: '0s', animationDuration: '0s' },
  },
  beak: {
    position: 'absolute',
    boxSizing: 'border-box',
    width: '12px',
    height: '12px',
    // Its middle, not its edge, points at the control.
    margin: `calc(-1 * ${tokens.spacingHorizontalSNudge})`,
    backgroundColor: 'inherit',
    transform: 'rotate(45deg)',
  },
  row: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: tokens.spacingHorizontalS,
    flexShrink: 0,
  },
  count: { color: tokens.colorNeutralForeground3 },
  title: { flexShrink: 0, margin: 0 },
  body: { minHeight: '20px', overflowY: 'auto' },
  dots: { display: 'flex', flexWrap: 'wrap' },
  // Larger than it looks, for fingers.
  dot: {
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXXS}`,
    border: 'none',
    backgroundColor: 'transparent',
    cursor: 'pointer',
    '::before': {
      content: '""',
      display: 'block',
      width: '6px',
      height: '6px',
      borderRadius: tokens.borderRadiusMedium,
      backgroundColor: tokens.colorNeutralStroke1,
    },
  },
  currentDot: { '::before': { width: '16px', backgroundColor: tokens.colorBrandBackground } },
  buttons: { display: 'flex', gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
  button: { minWidth: '64px' },
});

/** A square turned by 45 degrees. The half that stands out to the control has lines on its two outer sides. */
const BEAKS = {
  bottom: { edge: 'top', along: 'left', lines: ['borderTop', 'borderLeft'] },
  top: { edge: 'bottom', along: 'left', lines: ['borderBottom', 'borderRight'] },
  right: { edge: 'left', along: 'top', lines: ['borderBottom', 'borderLeft'] },
  left: { edge: 'right', along: 'top', lines: ['borderTop', 'borderRight'] },
} as const;

interface TourTipProps {
  /**
   * Lands on the outer div, the same element that takes the position and the modal attributes.
   */
  ref: Ref<HTMLDivElement>;
  steps: readonly TourStep[];
  /**
   * Counts from 0. The tip shows it plus one, so index 2 of five steps reads as step 3 of 5.
   */
  index: number;
  /**
   * A step without a control has no `beak` in it, and then none is drawn.
   */
  geometry: TipGeometry;
  /**
   * Gets a place that counts from 0. "Back" never asks for less than 0, as it is drawn only from
   * the second step on. "Done" asks for `steps.length`, 5 in a tour of five, which is one past the
   * last step.
   */
  onGoTo: (index: number) => void;
  onEnd: () => void;
}

export function TourTip({ ref, steps, index, geometry: { tip, beak }, onGoTo, onEnd }: TourTipProps) {
  const styles = useStyles();
  const t = useT();
  // A dialog under the tour would hide the tip from screen readers.
  const { modalAttributes } = useModalAttributes({ trapFocus: true, alwaysFocusable: true });
  // An index outside the list gives no step. The empty object keeps the destructuring from
  // throwing, and title and body are then simply blank.
  const { title, body } = steps[index] ?? {};
  // Changes only the label of the main button. Its press asks for `index + 1` either way.
  const isLast = index === steps.length - 1;
  return (
    <div {...modalAttributes} ref={ref} role="dialog" aria-label={title} className={styles.tip} style={tip}>
      {beak && <Beak {...beak} />}
      <div className={styles.row}>
        <Text size={200} className={styles.count}>
          {`${t('Step')} ${index + 1} ${t('of')} ${steps.length}`}
        </Text>
        <Button
          appearance="subtle"
          size="small"
          icon={<DismissRegular />}
          aria-label="Close tour (Esc)"
          onClick={onEnd}
        />
      </div>
      <Subtitle2 as="h2" className={styles.title}>
        {title}
      </Subtitle2>
      <Text className={styles.body} aria-live="polite">
        {body}
      </Text>
      <div className={styles.row}>
        <div className={styles.dots}>
          {steps.map((step, place) => (
            <button
              key={step.title}
              type="button"
              className={mergeClasses(styles.dot, place === index && styles.currentDot)}
              aria-label={`Go to step ${place + 1}`}
              aria-current={place === index ? 'step' : undefined}
              onClick={() => onGoTo(place)}
            />
          ))}
        </div>
        <div className={styles.buttons}>
          {index > 0 && (
            <Button size="small" className={styles.button} onClick={() => onGoTo(index - 1)}>
              {t('Back')}
            </Button>
          )}
          <Button size="small" appearance="primary" className={styles.button} onClick={() => onGoTo(index + 1)}>
            {t(isLast ? 'Done' : 'Next')}
          </Button>
        </div>
      </div>
    </div>
  );
}

function Beak({ side, along }: NonNullable<TipGeometry['beak']>) {
  // Two things are called `along`: the prop is a distance in pixels, the table's is the CSS side
  // from which it is measured, hence the new name. Side "bottom" with 170 gives `top: 0, left:
  // 170`.
  const { edge, along: direction, lines } = BEAKS[side];
  // Only the two outer sides get a line. A border all round would draw the other two across the
  // inside of the tip.
  const outline = Object.fromEntries(lines.map((line) => [line, LINE]));
  return <div className={useStyles().beak} style={{ ...outline, [edge]: 0, [direction]: along }} />;
}
