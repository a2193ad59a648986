/*
 * Leads from a chosen kind of records, through a dropped or browsed file, to the mapping of its
 * columns. Both ways of getting a file go through load, which hands the workbook to applyResult.
 * Once parsed is set, the tips give way, the drop zone turns flat and ColumnMapper appears, which
 * does the import itself.
 */
import { useState } from 'react';
import { Button, Field } from '@fluentui/react-components';
import {
  ArrowDownloadRegular,
  ArrowUploadRegular,
  DocumentTableRegular,
  LightbulbRegular,
} from '@fluentui/react-icons';
import { Dropdown, notify, notifyWhenFailed } from '#kit';
import { AlertTip } from '#kit/page/AlertTip';
import { Caption, Panel, Row } from '#kit/page/cards';
import { DropZone } from '#kit/page/DropZone';
import { LinesCard, MainWithSide } from '#kit/page/MainWithSide';
import { exportToCsv, type ParsedWorkbook } from '#services/spreadsheets';
import { counted } from '#shared/rules/counted';
import { DomainTabs } from '../exchange/DomainTabs';
import { PURCHASES, SALES } from '../exchange/documents';
import type { ImportExportDomain } from '../exchange/domain';
import { getDomain } from '../exchange/domains';
import { sheetWith } from '../exchange/table';
import { ColumnMapper } from './ColumnMapper';
import { importSpreadsheet, parseSpreadsheetFile } from './readSpreadsheet';

const IMPORT_TIPS = [
  'Keep column headers close to the template so obvious fields auto-map',
  'Existing master records are matched by name and updated in place — nothing is duplicated',
  'Sales/Purchases rows require the party and item to already exist — import those first',
];

/** Takes a shop's records over from a spreadsheet. */
export function ImportDataPage({ initialTab = 'products' }: { initialTab?: string }) {
  const [tab, setTab] = useState(initialTab);
  // Undefined until a file has been read, and again after a change of tab.
  const [parsed, setParsed] = useState<ParsedWorkbook>();
  const domain = getDomain(tab);
  const records = domain.label.toLowerCase();
  // The sheet in use stays on offer below even when it is empty, so that the dropdown can show its
  // value. Picking another one narrows sheetNames to that name but keeps all sheets, so the user
  // can still go back.
  const sheet = parsed && sheetWith(domain.label, parsed);
  // Many workbooks have empty sheets behind the first.
  const sheets = Object.entries(parsed?.sheets ?? {}).flatMap(([name, { rows }]) =>
    name === sheet || rows.length > 0 ? name : [],
  );

  const open = (key: string): void => {
    setTab(key);
    // The file was opened for the former kind of records, and its columns would be matched against
    // the wrong fields.
    setParsed(undefined);
  };
  const applyResult = (workbook: ParsedWorkbook): void => {
    // Stored even without rows; ColumnMapper then says why it can't import. It also compares this
    // object by identity, so a newly read workbook hides the result of the last import.
    setParsed(workbook);
    const { length } = workbook.rows;
    notify(
      length > 0
        ? { title: `File parsed — ${counted(length, 'row')} detected`, intent: 'success' }
        : { title: 'No rows found in file', intent: 'warning' },
    );
  };
  // The reading has already begun when this is called. A null workbook changes nothing: the file
  // opened before stays, and no toast appears. A rejection is reported with the given text.
  const load = (read: Promise<ParsedWorkbook | null>, failure: string): void =>
    void notifyWhenFailed(
      read.then((workbook) => workbook && applyResult(workbook)),
      failure,
    );

  // The key on ColumnMapper discards its header setting and last result when the kind of records
  // changes. Another file of the same kind keeps the header setting.
  return (
    // An open list needs the whole width.
    <MainWithSide side={!parsed && <LinesCard title="Import tips" lines={IMPORT_TIPS} icon={<LightbulbRegular />} />}>
      <DomainTabs selected={domain.key} onSelect={open} />
      <Panel>
        <DropZone
          data-tour="import-drop"
          icon={<DocumentTableRegular />}
          title={`Drag & drop your ${records} file here`}
          hint="or browse from your computer — XLSX or CSV, up to 5 MB"
          button={{ label: 'Upload File', icon: <ArrowUploadRegular /> }}
          low={!!parsed}
          onDrop={(file) => load(parseSpreadsheetFile(file), 'Could not read file')}
          onBrowse={() => load(importSpreadsheet(), 'Could not read file')}
          onButton={() => load(importSpreadsheet(), 'Import failed')}
        />
        {!parsed && <Caption>Supported formats: Excel (.xlsx, .xls) and comma-separated values (.csv).</Caption>}
        <Row wrap>
          {parsed ? (
            <span>
              <strong>{parsed.fileName || `${domain.key}-import.xlsx`}</strong> ready to map
            </span>
          ) : (
            <span>Upload a file to unlock column mapping and preview.</span>
          )}
          <Button
            icon={<ArrowDownloadRegular />}
            onClick={() => void notifyWhenFailed(saveTemplate(domain), 'Export failed')}
          >
            Download Template
          </Button>
        </Row>
        {parsed && sheets.length > 1 && (
          <Field label="The file has several sheets. Import the one called">
            <Dropdown
              options={sheets}
              value={sheet ?? ''}
              onChange={(name) => setParsed({ ...parsed, sheetNames: [name] })}
            />
          </Field>
        )}
      </Panel>
      {parsed && <ColumnMapper key={domain.key} domain={domain} parsed={parsed} />}
      {domain !== SALES && domain !== PURCHASES && (
        <AlertTip title="Before you start" detail={`Existing ${records} are matched by name and updated in place.`} />
      )}
    </MainWithSide>
  );
}

/** Saves an empty file whose headings match the import's columns. */
function saveTemplate({ key, dbColumns }: ImportExportDomain): Promise<unknown> {
  // Extra columns are missing from the template only; ColumnMapper still offers them.
  const asked = dbColumns.filter(({ isExtra }) => !isExtra);
  // The headings travel as the keys of one record with empty values, since exportToCsv is given
  // nothing but records. Columns labelled Name and Price become { Name: '', Price: '' }. Labels
  // must differ within a domain, because two equal ones would merge into one heading.
  const empty = Object.fromEntries(asked.map(({ label }) => [label, '']));
  return exportToCsv([empty], { fileName: `${key}-import-template.csv` });
}
