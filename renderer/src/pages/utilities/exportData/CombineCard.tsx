import { useState } from 'react';
import { Button, Checkbox, Field, makeStyles } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { OptionDropdown, showFaults, useAction } from '#kit';
import { Panel, Row, Title } from '#kit/page/cards';
import { IMPORT_EXPORT_DOMAINS } from '../exchange/domains';
import { exportCombined } from './exportCombined';
import { FORMATS, type Format } from './formats';

const useStyles = makeStyles({ kinds: { rowGap: 0 } });

/** Puts several kinds of records into one file. */
export function CombineCard() {
  const styles = useStyles();
  const [left, setLeft] = useState<readonly string[]>([]);
  const [wasRefused, setWasRefused] = useState(false);
  const [isCombining, setCombining] = useState(false);
  const [format, setFormat] = useState<Format>('Excel (.xlsx)');
  const { busy, run } = useAction();
  const chosen = IMPORT_EXPORT_DOMAINS.filter(({ key }) => !left.includes(key));

  const lacksChoice = wasRefused && chosen.length === 0;

  const start = async (): Promise<void> => {
    if (chosen.length === 0) return showFaults(() => setWasRefused(true));
    setWasRefused(false);
    await run(() => exportCombined(chosen, format));
  };

  return (
    <Panel>
      <Title>Combine selected tabs into one file</Title>
      <Row wrap className={styles.kinds}>
        {IMPORT_EXPORT_DOMAINS.map(({ key, label }) => (
          <Checkbox
            key={key}
            label={label}
            aria-invalid={lacksChoice}
            checked={!left.includes(key)}
            onChange={(_, { checked }) => setLeft(checked ? left.filter((one) => one !== key) : [...left, key])}
          />
        ))}
        {lacksChoice && <Field validationMessage="Select at least one tab to combine" />}
      </Row>
      <Row wrap>
        <Checkbox
          label="Combine into a single file"
          checked={isCombining}
          onChange={(_, { checked }) => setCombining(checked === true)}
        />
        {isCombining && (
          <>
            <OptionDropdown aria-label="Combined format" options={FORMATS} value={format} onChange={setFormat} />
            <Button
              appearance="primary"
              icon={<ArrowDownloadRegular />}
              disabledFocusable={busy}
              onClick={() => void start()}
            >
              Export Combined
            </Button>
          </>
        )}
      </Row>
    </Panel>
  );
}
