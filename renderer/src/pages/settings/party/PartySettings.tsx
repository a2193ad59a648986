/*
 * Shows the party settings as two cards: check boxes for party options, with reminder controls
 * below them, and four additional fields. The check boxes read from and write to the settings
 * store directly, so nothing here has a save step. Only the connected Gmail address is local
 * state: `Reminders` loads it from the host and shares it with `GmailAccountDialog`, which reports
 * changes back.
 */
import { useEffect, useState } from 'react';
import { Button, Checkbox, Input, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { MailRegular } from '@fluentui/react-icons';
import { setVal, toggleCheck, useSettings } from '#data/settings/settingsStore';
import { Chevron, InfoTip, NumberStepper, Dropdown, useTarget } from '#kit';
import { Caption } from '#kit/page/cards';
import { getGmailAccount } from '#services/files';
import { Card, CardColumns, Line } from '../parts/layout';
import { Checks } from '../parts/switches';
import { GmailAccountDialog } from './GmailAccountDialog';
import { ReminderMessageDialog } from './ReminderMessageDialog';
import { PARTY_CHECKS } from './switches';

/**
 * The `as const` keeps the numbers as literal types, so the keys that `AdditionalField` builds
 * from them are checked against the keys of the settings.
 */
const FIELD_NUMBERS = [1, 2, 3, 4] as const;
const DATE_FORMAT = 'dd/mm/yy';

const useStyles = makeStyles({
  box: { marginInlineStart: `calc(-1 * ${tokens.spacingHorizontalS})` },
  field: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  name: { flex: 1, minWidth: 0 },
  print: { display: 'flex', justifyContent: 'flex-end' },
});

export function PartySettings() {
  // `Reminders` is mounted only while `pt_reminder` is on. Turning that off removes its dialogs
  // and the loaded address with it, and turning it on again loads the address anew.
  const { checks } = useSettings();
  return (
    <CardColumns>
      <Card
        title="Party Settings"
        info="These options also power the Party Settings panel on the Parties screen — changes here apply everywhere instantly."
      >
        <Checks rows={PARTY_CHECKS} />
        {checks.pt_reminder && <Reminders />}
      </Card>
      <Card title="Additional fields" info="Custom fields shown on the party form">
        {FIELD_NUMBERS.map((number) => (
          <AdditionalField key={number} number={number} />
        ))}
      </Card>
    </CardColumns>
  );
}

/**
 * Each dialog has its own target from `useTarget`: the button calls `show`, and the target's
 * `dialog` props are spread into the dialog. Both dialogs stay mounted while closed, which lets a
 * Gmail check that is still running report its result.
 */
function Reminders() {
  const { vals } = useSettings();
  const message = useTarget();
  const gmail = useTarget();
  const [sender, setSender] = useState<string>();
  // Runs on mount and again whenever the Gmail dialog opens or closes, so the button's label
  // follows what the host has stored. If the host has no account, the address becomes undefined
  // and the caption appears. A failed read leaves the last known address in place.
  useEffect(() => {
    getGmailAccount().then(
      (account) => setSender(account?.email),
      () => undefined,
    );
  }, [gmail.dialog.open]);
  return (
    <>
      <Line>
        <span>Remind me for payment due in</span>
        <InfoTip content="Days before the due date to send a reminder" />
        <NumberStepper
          label="Days"
          value={vals.reminderDays}
          min={1}
          suffix="(days)"
          onChange={(days) => setVal('reminderDays', days)}
        />
      </Line>
      <Line>
        <Button icon={<Chevron />} iconPosition="after" onClick={() => message.show()}>
          Reminder Message
        </Button>
      </Line>
      <Line>
        <Button icon={<MailRegular />} iconPosition="after" onClick={() => gmail.show()}>
          {sender ? `Gmail: ${sender}` : 'Connect Gmail'}
        </Button>
        {!sender && (
          <Caption>
            {'Connect a Gmail account so "Send Via Email" reminders deliver directly instead of opening your mail app.'}
          </Caption>
        )}
      </Line>
      <ReminderMessageDialog {...message.dialog} />
      <GmailAccountDialog {...gmail.dialog} sender={sender} onSenderChange={setSender} />
    </>
  );
}

/**
 * One field takes two switches, one for the field and one for printing it, and they change
 * independently. The text box is read-only and out of the tab order, as it only shows the name as
 * a placeholder; the group label ties both switches to that name for screen readers.
 */
function AdditionalField({ number }: { number: (typeof FIELD_NUMBERS)[number] }) {
  const styles = useStyles();
  const { checks } = useSettings();
  const name = `Additional Field ${number}`;
  // For number 2 the keys are `pf_2` and `pf_2_print`. Without `as const` both would widen to
  // plain strings and could not index `checks`.
  const [key, printKey] = [`pf_${number}`, `pf_${number}_print`] as const;
  return (
    <div role="group" aria-label={name}>
      <div className={styles.field}>
        <Checkbox className={styles.box} aria-label={name} checked={checks[key]} onChange={() => toggleCheck(key)} />
        <Input readOnly size="small" tabIndex={-1} className={styles.name} placeholder={name} />
        {number === 4 && (
          <Dropdown
            size="small"
            aria-label="Date format"
            options={[DATE_FORMAT]}
            value={DATE_FORMAT}
            onChange={() => undefined}
          />
        )}
      </div>
      <div className={styles.print}>
        <Switch
          label="Show In Print"
          labelPosition="before"
          checked={checks[printKey]}
          onChange={() => toggleCheck(printKey)}
        />
      </div>
    </div>
  );
}
