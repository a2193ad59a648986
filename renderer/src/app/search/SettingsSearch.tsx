import { Input, makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import { ChromeIcons } from '#data/navigation/icons';
import { setNavIntent } from '#data/navigation/intent';
import { SearchPanel } from './SearchPanel';
import { searchSettings, type FoundSetting } from './searchSettings';
import { useSearchBox } from './useSearchBox';

const useStyles = makeStyles({
  root: { position: 'relative' },
  input: { width: '100%' },
});

interface SettingsSearchProps {
  /** Kept by the caller, so that the text outlives this box. */
  query: string;
  onQueryChange: (query: string) => void;
  /**
   * Called when a setting was picked. It opens the settings screen, which finds the setting in the navigation intent.
   */
  onPick: () => void;
  autoFocus?: boolean;
}

/** Finds a setting by its name or by other words for it. */
export function SettingsSearch({ query, onQueryChange, onPick, autoFocus }: SettingsSearchProps) {
  const styles = useStyles();
  const panelId = useId();
  const { open, setOpen, focusProps } = useSearchBox();
  const rows = open
    ? searchSettings(query).map((found, place) => ({
        key: String(place),
        label: found.label,
        sub: `Settings · ${found.categoryLabel}`,
        found,
      }))
    : [];

  const pick = ({ category, label }: FoundSetting): void => {
    setNavIntent({ type: 'setting', category, label });
    onQueryChange('');
    setOpen(false);
    onPick();
  };

  return (
    <div className={styles.root} data-tour="nav-search">
      <Input
        aria-label="Search settings"
        autoFocus={autoFocus}
        className={styles.input}
        contentBefore={<ChromeIcons.Search />}
        placeholder="Search settings"
        autoComplete="off"
        value={query}
        onChange={(_event, { value }) => {
          onQueryChange(value);
          setOpen(true);
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && rows[0]) {
            // Opening the settings may bring up a question, which this key mustn't answer.
            event.preventDefault();
            pick(rows[0].found);
          } else if (event.key === 'Escape') setOpen(false);
        }}
        {...focusProps}
      />
      {open && query.trim() !== '' && (
        <SearchPanel
          id={panelId}
          label="Settings found"
          groups={[{ rows }]}
          // Enter takes it.
          active={rows[0]?.key}
          empty={`No settings match “${query}”`}
          onPick={({ found }) => pick(found)}
          style={{ insetBlockStart: 'calc(100% + 4px)', maxHeight: '320px', zIndex: 30 }}
        />
      )}
    </div>
  );
}
