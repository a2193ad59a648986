/*
 * Shows the progress of a shop's set-up as a sentence, a percentage, a bar and a checklist, with
 * tips rotating below. The caller owns the step number and passes it in; the helpers from setUp
 * turn it into what is displayed. The panel itself starts no work, and the one state here is which
 * tip is on, kept apart in its own component so that its timer redraws nothing else.
 */
import { useEffect, useState } from 'react';
import { ProgressBar, Spinner, makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { CheckmarkCircleFilled, CircleRegular } from '@fluentui/react-icons';
import { STEP_LABELS, deployPercentage, deployStageMessage, limitStep } from './setUp';
import { LINE } from '#kit';

/**
 * With six tips, a full round takes 24 seconds.
 */
const DEPLOY_TIP_ROTATE_MS = 4000;
const DEPLOY_TIPS = [
  'Did you know? TAVO keeps working even when the internet drops, then syncs automatically.',
  'Track every branch, every biller, and every sale from one dashboard.',
  'Real-time inventory sync means you never oversell what you don’t have.',
  'Print professional receipts and invoices in seconds, right out of the box.',
  'TAVO copies your books each day. Choose a USB stick for it, and a broken computer can’t take them.',
  'From a single shop to multiple branches, TAVO grows with you.',
] as const;

const fadeIn = { from: { opacity: 0 }, to: { opacity: 1 } };
const slideIn = { from: { opacity: 0, transform: 'translateY(6px)' }, to: { opacity: 1, transform: 'none' } };
/**
 * Without 0% and 100%, both ends come from the element's own style, so the loop repeats without a
 * jump.
 */
const pulse = { '50%': { opacity: 0.35, transform: 'scale(0.75)' } };

/**
 * Rows start one after another by an inline delay, and the fill mode "backwards" keeps a row
 * transparent while it waits; otherwise it would show, vanish and slide in. For users who want
 * less motion the animation is removed, not shortened, so rows are visible at once. The tip
 * reserves two lines, so that a short one after a long one does not make the panel jump.
 */
const useStyles = makeStyles({
  panel: {
    display: 'grid',
    gap: tokens.spacingHorizontalM,
    padding: tokens.spacingHorizontalL,
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground2,
    ...typographyStyles.body1,
    '@media (prefers-reduced-motion: reduce)': {
      '& *': { animationName: 'none !important', transitionDuration: '0s !important' },
    },
  },
  heading: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    fontWeight: tokens.fontWeightSemibold,
  },
  dot: {
    flexShrink: 0,
    width: '8px',
    height: '8px',
    borderRadius: '50%',
    backgroundColor: tokens.colorBrandForeground1,
    animationName: pulse,
    animationDuration: '1.4s',
    animationIterationCount: 'infinite',
  },
  message: { flexGrow: 1, minWidth: 0, animationName: fadeIn, animationDuration: '400ms' },
  percentage: { color: tokens.colorBrandForeground1, fontVariantNumeric: 'tabular-nums' },
  bar: { '& > div': { transitionProperty: 'width', transitionDuration: '700ms' } },
  steps: { display: 'grid', gap: tokens.spacingHorizontalS, margin: 0, padding: 0, listStyleType: 'none' },
  step: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    animationName: slideIn,
    animationDuration: '300ms',
    animationFillMode: 'backwards',
  },
  mark: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '20px',
    height: '20px',
    fontSize: tokens.fontSizeBase500,
  },
  done: { color: tokens.colorStatusSuccessForeground3 },
  active: { fontWeight: tokens.fontWeightSemibold },
  pending: { color: tokens.colorNeutralForeground3 },
  tip: {
    margin: 0,
    minHeight: `calc(2 * ${tokens.lineHeightBase200})`,
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
    fontStyle: 'italic',
    animationName: fadeIn,
    animationDuration: '400ms',
  },
});

/** How far the service is with setting a new shop up. */
export function DeploySetupPanel({ step }: { step: number }) {
  const styles = useStyles();
  // Also the key of the sentence in the heading: a new value mounts a new element, which plays the
  // fade again.
  const reached = limitStep(step);
  // A number out of 100 for the text; the bar takes a fraction, so 40 becomes 0.4.
  const percentage = deployPercentage(step);
  return (
    <section className={styles.panel} role="status">
      <div className={styles.heading}>
        <span className={styles.dot} />
        <span key={reached} className={styles.message}>
          {deployStageMessage(step)}
        </span>
        <span className={styles.percentage}>{percentage}%</span>
      </div>
      <ProgressBar className={styles.bar} thickness="large" value={percentage / 100} aria-label="Set-up" />
      <ol className={styles.steps}>
        {STEP_LABELS.map((label, index) => {
          // The state picks the icon and, for active and pending, a style of the same name on the
          // row. A done row keeps the normal text colour, and only its icon turns green.
          const state = stateOf(index, reached);
          return (
            <li
              key={label}
              className={mergeClasses(styles.step, state !== 'done' && styles[state])}
              style={{ animationDelay: `${index * 90}ms` }}
            >
              <span className={mergeClasses(styles.mark, state === 'done' && styles.done)}>{MARKS[state]}</span>
              {label}
            </li>
          );
        })}
      </ol>
      <Tip />
    </section>
  );
}

/**
 * With reached at 1, index 0 is done, 1 is active and 2 is pending. If reached equals the number
 * of labels, no row is active and all are done.
 */
function stateOf(index: number, reached: number): keyof typeof MARKS {
  if (index < reached) return 'done';
  return index === reached ? 'active' : 'pending';
}

/**
 * The keys are also the type of a row's state, so a new state needs an icon here first.
 */
const MARKS = { done: <CheckmarkCircleFilled />, active: <Spinner size="extra-tiny" />, pending: <CircleRegular /> };

function Tip() {
  const [index, setIndex] = useState(0);
  useEffect(() => {
    // The updater gets the current index, for the effect runs once and would otherwise go on
    // counting from its first 0. After the last tip, (5 + 1) % 6 leads back to 0. The key on the
    // paragraph replaces only that element, so the fade restarts while this timer runs on.
    const rotation = setInterval(() => setIndex((last) => (last + 1) % DEPLOY_TIPS.length), DEPLOY_TIP_ROTATE_MS);
    return () => clearInterval(rotation);
  }, []);
  // A text that changes every few seconds is hidden from screen readers.
  return (
    <p key={index} className={useStyles().tip} aria-hidden>
      {DEPLOY_TIPS[index]}
    </p>
  );
}
