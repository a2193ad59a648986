/*
 * Lets the user tick kinds of records and, once combining is switched on, pick a format and hand
 * the ticked kinds to exportCombined. The ticks decide what is in chosen, which feeds both the
 * export and the reason given when nothing is ticked. The export runs through useAction, whose
 * busy flag disables the button.
 */
import { useState } from 'react';
import { Checkbox, makeStyles } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { Dropdown, ReasonButton, useAction } from '#kit';
import { Panel, Row, Title } from '#kit/page/cards';
import { IMPORT_EXPORT_DOMAINS } from '../exchange/domains';
import { exportCombined } from './exportCombined';
import { FORMATS, type Format } from './formats';

const useStyles = makeStyles({ kinds: { rowGap: 0 } });

/** Puts several kinds of records into one file. */
export function CombineCard() {
  const styles = useStyles();
  // Holds the keys that were unticked, so the empty start shows all boxes ticked. With
  // ['products'] in it, the file gets each kind except products.
  const [left, setLeft] = useState<readonly string[]>([]);
  const [isCombining, setCombining] = useState(false);
  const [format, setFormat] = useState<Format>('Excel (.xlsx)');
  const { busy, run } = useAction();
  // Filtering the full list keeps its order in the file, whatever the order of the clicks.
  const chosen = IMPORT_EXPORT_DOMAINS.filter(({ key }) => !left.includes(key));

  return (
    <Panel>
      <Title>Combine selected tabs into one file</Title>
      <Row wrap className={styles.kinds}>
        {IMPORT_EXPORT_DOMAINS.map(({ key, label }) => (
          <Checkbox
            key={key}
            label={label}
            checked={!left.includes(key)}
            onChange={(_, { checked }) => setLeft(checked ? left.filter((one) => one !== key) : [...left, key])}
          />
        ))}
      </Row>
      <Row wrap>
        <Checkbox
          label="Combine into a single file"
          checked={isCombining}
          onChange={(_, { checked }) => setCombining(checked === true)}
        />
        {isCombining && (
          <>
            <Dropdown aria-label="Combined format" options={FORMATS} value={format} onChange={setFormat} />
            <ReasonButton
              appearance="primary"
              icon={<ArrowDownloadRegular />}
              disabledFocusable={busy}
              whyNot={chosen.length === 0 && 'Select at least one tab to combine'}
              onClick={() => void run(() => exportCombined(chosen, format))}
            >
              Export Combined
            </ReasonButton>
          </>
        )}
      </Row>
    </Panel>
  );
}
