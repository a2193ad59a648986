/*
 * Draws the catalogue of reports in groups under a search box and hands the key of the clicked
 * report to the caller. The typed text is the only state kept here: each render filters the groups
 * through it, so the list and the notice for an empty result both follow the typing. The choice
 * itself belongs to the caller. Whether a choice is passed in also decides between the two looks,
 * forward rows without a mark or buttons of which one can be marked.
 */
import { useState } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { SearchRegular } from '@fluentui/react-icons';
import { EmptyState, SearchBox } from '#kit';
import { ForwardRow } from '#kit/lists/ForwardRow';
import { REPORT_GROUPS } from '#data/navigation/reportGroups';
import { reportsFound } from './reportSearch';

interface ReportListProps {
  /** None on a phone, where a report opens over the list. */
  selected?: string;
  /**
   * Runs on every click, also on the report that is already selected, so the caller has to bear a
   * repeated key.
   */
  onSelect: (key: string) => void;
}

/**
 * The zero minimum heights let the flex children shrink below their content, so that the groups
 * scroll while the search box stays in place. A report is positioned because the bar that marks
 * the selected one is placed absolutely inside it.
 */
const useStyles = makeStyles({
  pane: { display: 'flex', flexDirection: 'column', flex: '1 1 0', minHeight: 0 },
  search: { padding: tokens.spacingHorizontalS, flexShrink: 0 },
  box: { width: '100%', minWidth: 0 },
  groups: { flex: '1 1 0', minHeight: 0, overflowY: 'auto', paddingBottom: tokens.spacingVerticalM },
  group: {
    margin: 0,
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalM} ${tokens.spacingVerticalXS}`,
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption2Strong,
    letterSpacing: '0.04em',
    textTransform: 'uppercase',
  },
  report: {
    position: 'relative',
    display: 'block',
    width: '100%',
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    border: 'none',
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground1,
    ...typographyStyles.body1,
    textAlign: 'start',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorSubtleBackgroundHover },
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-2px' },
  },
  phoneGroup: { paddingLeft: tokens.spacingHorizontalXL, paddingRight: tokens.spacingHorizontalXL },
  selected: {
    backgroundColor: tokens.colorSubtleBackgroundSelected,
    color: tokens.colorBrandForeground1,
    '::before': {
      content: '""',
      position: 'absolute',
      insetInlineStart: 0,
      top: '6px',
      bottom: '6px',
      width: '3px',
      borderRadius: tokens.borderRadiusCircular,
      backgroundColor: tokens.colorBrandForeground1,
    },
  },
});

/** The catalogue of reports, with a search over their names and descriptions. */
export function ReportList({ selected, onSelect }: ReportListProps) {
  const styles = useStyles();
  const [search, setSearch] = useState('');
  const groups = reportsFound(REPORT_GROUPS, search);
  // The missing prop decides, not the width of the screen. A caller with a wide layout must
  // therefore pass a key at all times, or the list turns to its phone look.
  const isPhone = selected === undefined;
  return (
    <nav className={styles.pane} aria-label="Reports" data-tour="reports-list">
      <div className={styles.search}>
        <SearchBox className={styles.box} label="Search reports" value={search} onType={setSearch} />
      </div>
      <div className={styles.groups}>
        {groups.length === 0 && <EmptyState text="No reports found" icon={<SearchRegular />} />}
        {groups.map(({ group, reports }) => (
          <section key={group} aria-label={group}>
            <h3 className={mergeClasses(styles.group, isPhone && styles.phoneGroup)}>{group}</h3>
            {reports.map(({ key, label }) =>
              isPhone ? (
                <ForwardRow key={key} label={label} onClick={() => onSelect(key)} />
              ) : (
                <button
                  key={key}
                  type="button"
                  className={mergeClasses(styles.report, key === selected && styles.selected)}
                  aria-current={key === selected || undefined}
                  onClick={() => onSelect(key)}
                >
                  {label}
                </button>
              ),
            )}
          </section>
        ))}
      </div>
    </nav>
  );
}
