/*
 * Draws one tab for each entry of `TABS`, in the order of its keys, and reports the chosen key to
 * the caller, which holds the selection.
 */
import { Tab, makeStyles, tokens } from '@fluentui/react-components';
import { LINE, TabList } from '#kit';
import { TABS, isTabKey, type TabKey } from './tabs';

const useStyles = makeStyles({
  phoneStrip: {
    flexShrink: 0,
    marginInlineStart: 0,
    borderBottom: LINE,
  },
  phoneTab: { flex: '1 1 0', minWidth: 0, minHeight: '36px', paddingInline: tokens.spacingHorizontalXXS },
  phoneLabel: { fontSize: tokens.fontSizeBase100, textAlign: 'center', whiteSpace: 'normal' },
});

interface TabStripProps {
  tab: TabKey;
  onChange: (tab: TabKey) => void;
  /** The tabs share the width, and never scroll. */
  isPhone?: boolean;
}

export function TabStrip({ tab, onChange, isPhone = false }: TabStripProps) {
  const styles = useStyles();
  // Undefined on wider screens, so that the optional chaining below leaves out all three phone
  // classes at once.
  const phone = isPhone ? styles : undefined;
  // Fluent types the value of a tab as unknown; `isTabKey` narrows it before `onChange` gets it.
  return (
    <TabList
      aria-label="Items"
      data-tour="items-tabs"
      className={phone?.phoneStrip}
      selectedValue={tab}
      onTabSelect={(_, { value }) => isTabKey(value) && onChange(value)}
    >
      {Object.entries(TABS).map(([key, { label }]) => (
        <Tab key={key} value={key} className={phone?.phoneTab} content={{ className: phone?.phoneLabel }}>
          {label}
        </Tab>
      ))}
    </TabList>
  );
}
