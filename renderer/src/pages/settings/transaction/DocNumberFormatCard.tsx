import { useRef } from 'react';
import { Input, makeStyles, tokens } from '@fluentui/react-components';
import { setDocNumberFormat, useSettings } from '#data/settings/settingsStore';
import { DecimalBox, SETTING_ROW, focusOn, windowUpTo } from '#kit';
import { Caption } from '#kit/page/cards';
import { DOC_KINDS, paymentRef } from '#shared/rules/documentKinds';
import { docNumberFormat } from '#shared/settings/settings';
import { Card } from '../parts/layout';
import { defaultPrefix, digitsOf, previewOf, startNumberOf } from './numberFormats';

const HEADERS = [
  ['Document', '24%'],
  ['Prefix', '18%'],
  ['Start #', '22%'],
  ['Digits', '11%'],
  ['Preview', '25%'],
];

const useStyles = makeStyles({
  table: {
    width: '100%',
    marginTop: tokens.spacingVerticalS,
    tableLayout: 'fixed',
    borderCollapse: 'collapse',
    '& th, & td': {
      paddingBlock: tokens.spacingVerticalXS,
      paddingInline: `0 ${tokens.spacingHorizontalS}`,
      textAlign: 'start',
    },
  },
  header: {
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    whiteSpace: 'nowrap',
  },
  title: { fontWeight: tokens.fontWeightSemibold, [windowUpTo(600)]: { fontSize: tokens.fontSizeBase200 } },
  input: { width: '100%' },
  preview: {
    color: tokens.colorNeutralForeground2,
    fontFamily: tokens.fontFamilyMonospace,
    fontSize: tokens.fontSizeBase200,
    overflowWrap: 'anywhere',
  },
});

export function DocNumberFormatCard() {
  const styles = useStyles();
  const settings = useSettings();
  const { series } = settings.sync;
  return (
    <Card title="Document Number Format">
      <Caption>
        Set the prefix, starting number, and digit padding used when a new document number is generated for each type.
        Only documents created after a change use the new format.
      </Caption>
      <Caption>
        Payments are listed as {paymentRef(1)}, {paymentRef(2)} and so on, whatever their format here.
      </Caption>
      {series && (
        <Caption>
          The letters {series} belong to this till. So no two tills give the same number, also with the same prefix.
        </Caption>
      )}
      <table className={styles.table}>
        <thead>
          <tr>
            {HEADERS.map(([header, width]) => (
              <th key={header} scope="col" className={styles.header} style={{ width }}>
                {header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {Object.entries(DOC_KINDS).map(([docKey, { txnTitle }]) => {
            const format = docNumberFormat(settings, docKey);
            return (
              <tr key={docKey} {...SETTING_ROW}>
                <th scope="row" className={styles.title}>
                  {txnTitle}
                </th>
                <td>
                  <Input
                    size="small"
                    className={styles.input}
                    aria-label={`${txnTitle} prefix`}
                    placeholder={defaultPrefix(docKey)}
                    value={format.prefix}
                    onChange={(_, { value }) => setDocNumberFormat(docKey, { prefix: value })}
                  />
                </td>
                <td>
                  <WholeNumber
                    label={`${txnTitle} start number`}
                    value={format.startNumber}
                    read={startNumberOf}
                    onChange={(startNumber) => setDocNumberFormat(docKey, { startNumber })}
                  />
                </td>
                <td>
                  <WholeNumber
                    label={`${txnTitle} digits`}
                    value={Math.max(1, format.digits)}
                    read={digitsOf}
                    onChange={(digits) => setDocNumberFormat(docKey, { digits })}
                  />
                </td>
                <td className={styles.preview}>{previewOf(docKey, format, series)}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </Card>
  );
}

interface WholeNumberProps {
  label: string;
  value: number;
  read: (typed: string) => number;
  onChange: (value: number) => void;
}

function WholeNumber({ label, value, read, onChange }: WholeNumberProps) {
  const box = useRef<HTMLInputElement>(null);
  return (
    <DecimalBox
      size="small"
      aria-label={label}
      inputRef={box}
      value={String(value)}
      onType={(typed) => {
        onChange(read(typed));
        // An emptied box shows 1. It is selected, so that typing 500 replaces it and doesn't make 1500.
        if (typed === '') queueMicrotask(() => focusOn(box.current));
      }}
    />
  );
}
