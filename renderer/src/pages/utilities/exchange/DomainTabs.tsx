import { Tab, makeStyles, tokens } from '@fluentui/react-components';
import { TabList, useResponsiveLayout } from '#kit';
import { IMPORT_EXPORT_DOMAINS } from './domains';

const useStyles = makeStyles({
  wrapped: { display: 'grid', marginInlineStart: 0, gridTemplateColumns: 'repeat(4, minmax(0, 1fr))' },
  narrowTab: { paddingInline: tokens.spacingHorizontalXXS },
  narrowLabel: { fontSize: tokens.fontSizeBase200, textAlign: 'center', whiteSpace: 'normal' },
});

interface DomainTabsProps {
  selected: string;
  onSelect: (key: string) => void;
  /** A last tab beside those of the domains. */
  last?: { key: string; label: string };
}

/** A tab for each kind of record. In a narrow window they stand four to a row. */
export function DomainTabs({ selected, onSelect, last }: DomainTabsProps) {
  const styles = useStyles();
  const narrow = useResponsiveLayout().layout === 'desktop' ? undefined : styles;
  return (
    <TabList
      aria-label="Kinds of records"
      className={narrow?.wrapped}
      selectedValue={selected}
      onTabSelect={(_, { value }) => onSelect(String(value))}
    >
      {[...IMPORT_EXPORT_DOMAINS, ...(last ? [last] : [])].map(({ key, label }) => (
        <Tab key={key} value={key} className={narrow?.narrowTab} content={{ className: narrow?.narrowLabel }}>
          {label}
        </Tab>
      ))}
    </TabList>
  );
}
