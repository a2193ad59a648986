/*
 * Shows either that the books are closed or the form that closes the open year. The latest close
 * and the dates of the transactions give the open period, and its end decides between the two
 * views. The form asks for two ticks and the right to edit utilities, then for a confirmation in a
 * dialog, and only that stores the close. Nothing here switches the view by hand: it follows from
 * the close that is read from the books.
 */
import { useState } from 'react';
import { Checkbox, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { CheckmarkCircleFilled, InfoRegular, LockClosedRegular, WarningRegular } from '@fluentui/react-icons';
import { SAMPLE_TXNS, closeFiscalYearAction, getFiscalYearClose, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { ActionDialog, NoticeBar, TONES, ReasonButton, notify, useDangerStyle } from '#kit';
import { AlertTip } from '#kit/page/AlertTip';
import { Caption, Columns, Panel, Title } from '#kit/page/cards';
import { LinesCard, MainWithSide } from '#kit/page/MainWithSide';
import { whyNotToClose } from '#shared/rules/closedYear';
import { todayStr } from '#shared/rules/dates';
import { dayAfter, isToCome, openPeriod, type Period } from '#shared/rules/openYear';

const useStyles = makeStyles({
  tile: {
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
  },
  tileLabel: {
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    textTransform: 'uppercase',
    letterSpacing: '0.04em',
  },
  day: {
    fontSize: tokens.fontSizeBase500,
    lineHeight: tokens.lineHeightBase500,
    fontWeight: tokens.fontWeightSemibold,
  },
  checklist: { display: 'flex', flexDirection: 'column' },
  button: { alignSelf: 'flex-end' },
  closedPage: { display: 'grid', placeItems: 'center', height: '100%' },
  closed: { alignItems: 'center', maxWidth: '520px', padding: tokens.spacingHorizontalXXXL, textAlign: 'center' },
  closedMark: { color: TONES.green, fontSize: tokens.fontSizeHero900 },
});

/** Locks the books up to the end of the financial year, for good. */
export function CloseYear() {
  const close = useFromBooks(getFiscalYearClose, [], 'fiscalYearClose');
  // The callback reads `close`, so that has to stand among the dependencies, or the period would
  // still be that of the earlier close.
  const period = useFromBooks(
    () =>
      openPeriod(
        close,
        SAMPLE_TXNS.map(({ date }) => date),
      ),
    [close],
    'ledger',
    'today',
  );
  // The next year can be closed as soon as it is over.
  const isClosed = close && (isToCome(period.end) || period.end === todayStr());
  // Books without any close get the form, even if the period ends today or later. After a close,
  // the form comes back on the day after the period's end: with an end of 30 June, the closed page
  // still stands on 30 June and the form on 1 July. The key makes a new form for another end, so
  // that ticks made for one year don't count for the next.
  return isClosed ? (
    <ClosedYear through={close.periodEnd} start={period.start} />
  ) : (
    <CloseForm key={period.end} {...period} closedThrough={close?.periodEnd} />
  );
}

/**
 * `through` is the last locked day and `start` the first of the open period. Right after closing a
 * year on its last day, `start` is tomorrow, so the text announces the new year. Once that day has
 * come, it tells how far the year has run.
 */
function ClosedYear({ through, start }: { through: string; start: string }) {
  const styles = useStyles();
  return (
    <div className={styles.closedPage}>
      <Panel className={styles.closed}>
        <CheckmarkCircleFilled className={styles.closedMark} />
        <Title>Closed through {through}</Title>
        <Caption>
          Transactions up to {through} are locked.{' '}
          {isToCome(start)
            ? `A new financial year starts on ${start}.`
            : `The current year runs from ${start} to ${todayStr()}.`}
        </Caption>
      </Panel>
    </div>
  );
}

/**
 * `nextStart` has to be the day after `fyEnd`, as the caller passes it: 30 June goes with 1 July.
 * Otherwise the lines would leave a gap between the locked days and the new year.
 */
const consequencesOf = (fyEnd: string, nextStart: string): string[] => [
  `Every transaction dated on or before ${fyEnd} becomes permanently read-only`,
  'Closing balances for cash, bank and parties carry forward as opening balances',
  `A new financial year starts automatically from ${nextStart}`,
  'This step cannot be reversed — back up your data first',
];

/**
 * With `closedThrough` set, the caller has made sure that the period's end is past, which the
 * caption about a year that is over relies on. It is undefined before the first close, and the
 * caption is left out.
 */
function CloseForm({ start, end, closedThrough }: Period & { closedThrough: string | undefined }) {
  const styles = useStyles();
  const danger = useDangerStyle();
  const mayClose = usePermissions().can('utilities', 'edit');
  const [isBackedUp, setBackedUp] = useState(false);
  const [isComplete, setComplete] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const refusal = whyNotToClose(end);
  // Decides on the red look of the button and on whether it names the boxes as the reason against
  // a click. A role without the right gets a disabled button and a caption instead, since ticking
  // wouldn't help it.
  const isReady = isBackedUp && isComplete && mayClose;

  // The dialog gets the result back, so it can tell a stored close from a failed one. The notice
  // comes from here, as the dialog is told to show no success of its own.
  const closeYear = async (): Promise<boolean> => {
    const isClosed = await closeFiscalYearAction(start, end);
    if (isClosed) notify({ title: 'Financial year closed', intent: 'success' });
    return isClosed;
  };

  // The button only opens the dialog; the year is closed by the dialog's submit. Each text about
  // the locked days takes `end`, the same value that `closeYear` sends, so what the user confirms
  // is what gets locked. An end of today is allowed but warned about, because it locks the rest of
  // the day too.
  return (
    <MainWithSide
      side={
        <LinesCard
          title="What happens when you close"
          lines={consequencesOf(end, dayAfter(end))}
          icon={<InfoRegular />}
        />
      }
    >
      <Panel>
        {closedThrough && (
          <Caption>Closed through {closedThrough}. The year after it is over, too, and still open.</Caption>
        )}
        <Columns least={200}>
          <Day label="Current FY starts" day={start} />
          <Day label="Current FY ends" day={end} />
        </Columns>
        {refusal && <NoticeBar intent="error">{refusal}</NoticeBar>}
        {end === todayStr() && (
          <NoticeBar intent="warning">
            This locks today too: nothing more can be sold or entered until tomorrow. Close the year after today&apos;s
            last sale.
          </NoticeBar>
        )}
        <AlertTip
          intent="warning"
          title="This cannot be undone"
          detail={`Closing the year permanently locks every transaction dated on or before ${end}. Make sure your books are final.`}
        />
        <div className={styles.checklist}>
          <Checkbox
            label="I have backed up my data"
            checked={isBackedUp}
            onChange={(_, { checked }) => setBackedUp(checked === true)}
          />
          <Checkbox
            label="All transactions for the year have been entered"
            checked={isComplete}
            onChange={(_, { checked }) => setComplete(checked === true)}
          />
        </div>
        {!mayClose && <Caption>Your role may not close the financial year. Ask the owner.</Caption>}
        <ReasonButton
          appearance="primary"
          icon={<LockClosedRegular />}
          className={mergeClasses(styles.button, isReady && danger)}
          disabledFocusable={!mayClose}
          whyNot={mayClose && !isReady && 'Tick both boxes above first.'}
          onClick={() => setAsking(true)}
        >
          Close Financial Year
        </ReasonButton>
      </Panel>
      <ActionDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Close Financial Year?"
        subtitle={`Lock all transactions up to ${end}`}
        icon={<WarningRegular />}
        accent="red"
        note="This permanently locks the year and cannot be undone."
        noteIntent="warning"
        primaryLabel="Close Year"
        danger
        noSuccess
        onSubmit={closeYear}
      />
    </MainWithSide>
  );
}

function Day({ label, day }: { label: string; day: string }) {
  const styles = useStyles();
  return (
    <div className={styles.tile}>
      <div className={styles.tileLabel}>{label}</div>
      <div className={styles.day}>{day}</div>
    </div>
  );
}
