/*
 * Draws a table with a row for each kind of document, where its prefix, start number and digits
 * are set beside a preview of the first number they give. There is no draft and no save button:
 * each input stores its own part of the format through setDocNumberFormat, and the row is then
 * drawn from the settings again. The prefix is stored with each change of its text. The two
 * figures go through StoredFigure, which gets the matching check along with the function that
 * stores the text.
 */
import { Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { setDocNumberFormat, useSettings } from '#data/settings/settingsStore';
import { SETTING_ROW, StoredFigure, windowUpTo } from '#kit';
import { Caption } from '#kit/page/cards';
import { DOC_KINDS, paymentRef } from '#shared/rules/documentKinds';
import { LONGEST_PREFIX, docNumberFormat } from '#shared/settings/settings';
import { Card } from '../parts/layout';
import { defaultPrefix, digitsProblem, previewOf, startProblem } from './numberFormats';

/**
 * The widths add up to 100%. As the table has a fixed layout, they alone set the columns, and a
 * long prefix or preview can't push the others aside.
 */
const HEADERS = [
  ['Document', '24%'],
  ['Prefix', '18%'],
  ['Start #', '22%'],
  ['Digits', '11%'],
  ['Preview', '25%'],
];

/**
 * A document number has no spaces to break at, so the preview may wrap anywhere. Otherwise a long
 * one would run out of its fixed column.
 */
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
      verticalAlign: 'top',
      lineHeight: tokens.lineHeightBase400,
    },
  },
  header: {
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    whiteSpace: 'nowrap',
  },
  title: { fontWeight: tokens.fontWeightSemibold, [windowUpTo(600)]: { fontSize: tokens.fontSizeBase200 } },
  input: { display: 'flex' },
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
  // The letters stand between the prefix and the digits: prefix SHOP, letters KM, start 1 and 3
  // digits give SHOP-KM001. If they are missing or empty, the caption about them is left out and
  // the preview goes without them.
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
            // The same key reads the format, stores its changes and finds the default prefix. If
            // the stored prefix is empty, the box shows that default as its placeholder and
            // previewOf uses it too, so the two agree.
            const format = docNumberFormat(settings, docKey);
            // The inputs have no visible label of their own, so each aria-label joins the
            // document's title with the name of the column. An emptied figure is stored as 1:
            // Number('') would give 0, which the checks refuse as a start and as a number of
            // digits. Leading zeros pass the check but aren't kept, so '007' is stored as 7.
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
                    maxLength={LONGEST_PREFIX}
                    value={format.prefix}
                    onChange={(_, { value }) => setDocNumberFormat(docKey, { prefix: value })}
                  />
                </td>
                <td>
                  <Field>
                    <StoredFigure
                      size="small"
                      aria-label={`${txnTitle} start number`}
                      placeholder="1"
                      stored={String(format.startNumber)}
                      problemOf={startProblem}
                      onStore={(text) => setDocNumberFormat(docKey, { startNumber: Number(text || 1) })}
                    />
                  </Field>
                </td>
                <td>
                  <Field>
                    <StoredFigure
                      size="small"
                      aria-label={`${txnTitle} digits`}
                      placeholder="1"
                      stored={String(format.digits)}
                      problemOf={digitsProblem}
                      onStore={(text) => setDocNumberFormat(docKey, { digits: Number(text || 1) })}
                    />
                  </Field>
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
