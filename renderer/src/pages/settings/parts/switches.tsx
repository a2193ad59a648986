import { togglesOf, type SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { setSettings, toggleCheck, useSettings } from '#data/settings/settingsStore';
import { CheckRow, ToggleSwitchRow } from '#kit';
import type { CheckKey } from '#shared/settings/settings';
import { Card } from './layout';

/** The switches that `SETTINGS_TOGGLES` lists for a category. */
export function TogglesCard({ category }: { category: SettingsCategoryKey }) {
  const { toggles } = useSettings();
  return (
    <Card>
      {togglesOf(category).map(({ key, label, sub }) => (
        <ToggleSwitchRow
          key={key}
          label={label}
          sub={sub}
          checked={toggles[key]}
          onChange={(on) => setSettings({ toggles: { [key]: on } })}
        />
      ))}
    </Card>
  );
}

export interface Check {
  key: CheckKey;
  label: string;
  /** Other words that a user might type in the settings search, in lower case. */
  words?: string;
  info?: string;
  changeText?: boolean;
}

/** A check box for each row, which shows and changes the switch of that key in `checks`. */
export function Checks({ rows }: { rows: readonly Check[] }) {
  const { checks } = useSettings();
  return rows.map(({ key, ...row }) => (
    <CheckRow key={key} {...row} checked={checks[key]} onChange={() => toggleCheck(key)} />
  ));
}
