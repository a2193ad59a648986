/*
 * Lets the user start a check of the books and lists what it found. A single state moves from idle
 * to running to done and decides which panel is drawn. Both the first button and the one for a
 * repeat call the same function, which shows the spinner, runs the checks and stores their
 * results. The results live only in this component, so they are gone once it is unmounted.
 */
import { useState } from 'react';
import { Badge, Button, Spinner, makeStyles, tokens } from '@fluentui/react-components';
import {
  ArrowClockwiseRegular,
  CheckmarkCircleFilled,
  CheckmarkCircleRegular,
  ShieldCheckmarkRegular,
  ShieldTaskRegular,
  WarningFilled,
  WarningRegular,
} from '@fluentui/react-icons';
import { LINE, TONES, notify } from '#kit';
import { Caption, IconTile, Panel, Row, Title } from '#kit/page/cards';
import { LinesCard, MainWithSide } from '#kit/page/MainWithSide';
import { counted } from '#shared/rules/counted';
import { runChecks, type VerifyCheck } from './checks';

/**
 * Plain text that is not tied to the checks themselves. When a check is added or changed in
 * runChecks, these lines have to be adapted by hand.
 */
const ABOUT_CHECKS = [
  'Cash and bank balances reconcile with recorded transactions',
  'Party opening and running balances tie out correctly',
  'No item carries a negative stock quantity',
  'This scan is read-only — nothing in your data is changed',
];

/**
 * The results exist only in the done state, so the compiler refuses code that reads them before a
 * scan has ended.
 */
type Scan = { status: 'idle' } | { status: 'running' } | { status: 'done'; checks: VerifyCheck[] };

/**
 * The text column has a minWidth of 0 so that a long detail wraps instead of pushing the badge out
 * of the row. The icon and the badge never shrink.
 */
const useStyles = makeStyles({
  centred: { alignItems: 'center', paddingBlock: tokens.spacingVerticalXXXL, textAlign: 'center' },
  summaryText: { flex: '1 1 240px' },
  checks: { margin: 0, padding: 0, listStyleType: 'none' },
  check: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalM,
    paddingBlock: tokens.spacingVerticalM,
    borderTop: LINE,
  },
  checkIcon: { display: 'inline-flex', flexShrink: 0, fontSize: tokens.fontSizeBase500 },
  checkTexts: { flex: '1 1 0', minWidth: 0 },
  label: { fontWeight: tokens.fontWeightSemibold },
  badge: { flexShrink: 0 },
});

/** Checks, when the user asks for it, whether the books are consistent. It changes nothing. */
export function VerifyData() {
  const [scan, setScan] = useState<Scan>({ status: 'idle' });
  const verify = (): void => {
    // This also takes the old results and their button off the page, so a repeat can't be started
    // by click while a scan is waiting to run.
    setScan({ status: 'running' });
    // The checks block the page, so they start after the spinner has been drawn.
    requestAnimationFrame(() => setTimeout(() => finish(runChecks())));
  };
  // Runs from the timeout, after verify has returned, so it may be declared below it.
  const finish = (checks: VerifyCheck[]): void => {
    setScan({ status: 'done', checks });
    const issues = issuesIn(checks);
    notify({
      title: `Verification complete — ${issues === 0 ? 'all clear' : `${counted(issues, 'issue')} found`}`,
      intent: 'success',
    });
  };
  // The status has one value at a time, so exactly one of the three panels shows. The card at the
  // side stays throughout.
  return (
    <MainWithSide side={<LinesCard title="What we check" lines={ABOUT_CHECKS} icon={<ShieldCheckmarkRegular />} />}>
      {scan.status === 'idle' && <Offer onVerify={verify} />}
      {scan.status === 'running' && <Scanning />}
      {scan.status === 'done' && <Results checks={scan.checks} onRerun={verify} />}
    </MainWithSide>
  );
}

/**
 * The notice and the results both count with this, so their numbers agree.
 */
const issuesIn = (checks: readonly VerifyCheck[]): number => checks.filter(({ ok }) => !ok).length;

function Offer({ onVerify }: { onVerify: () => void }) {
  // The call of useStyles within the markup is still a hook, so it must not become conditional.
  return (
    <Panel className={useStyles().centred}>
      <IconTile icon={<ShieldTaskRegular />} color="brand" />
      <Title>Ready to verify</Title>
      <Caption>
        We&apos;ll scan your books for common issues like mismatched balances and negative stock. This is read-only and
        changes nothing.
      </Caption>
      <Button appearance="primary" icon={<ShieldTaskRegular />} onClick={onVerify}>
        Verify Now
      </Button>
    </Panel>
  );
}

function Scanning() {
  return (
    <Panel className={useStyles().centred}>
      <Spinner label="Scanning your data…" />
    </Panel>
  );
}

/**
 * Draws the checks in the order they come in, passed ones included. The badge and the sentence at
 * the top depend on the number of failed checks, and each row on its own result.
 */
function Results({ checks, onRerun }: { checks: VerifyCheck[]; onRerun: () => void }) {
  const styles = useStyles();
  const issues = issuesIn(checks);
  return (
    <Panel>
      <Row wrap>
        {issues === 0 ? (
          <Badge appearance="tint" color="success" icon={<CheckmarkCircleRegular />}>
            All clear
          </Badge>
        ) : (
          <Badge appearance="tint" color="warning" icon={<WarningRegular />}>
            {counted(issues, 'issue')} found
          </Badge>
        )}
        <span className={styles.summaryText}>
          {issues === 0
            ? 'Everything checks out — your data is consistent.'
            : 'Most checks passed. Review the flagged item below.'}
        </span>
        <Button size="small" icon={<ArrowClockwiseRegular />} onClick={onRerun}>
          Re-run
        </Button>
      </Row>
      <ul className={styles.checks}>
        {checks.map(({ key, label, ok, detail }) => (
          <li key={key} className={styles.check}>
            <span className={styles.checkIcon} style={{ color: ok ? TONES.green : TONES.amber }}>
              {ok ? <CheckmarkCircleFilled /> : <WarningFilled />}
            </span>
            <div className={styles.checkTexts}>
              <div className={styles.label}>{label}</div>
              <Caption>{detail}</Caption>
            </div>
            <Badge appearance="outline" color={ok ? 'success' : 'warning'} className={styles.badge}>
              {ok ? 'Passed' : 'Review'}
            </Badge>
          </li>
        ))}
      </ul>
    </Panel>
  );
}
