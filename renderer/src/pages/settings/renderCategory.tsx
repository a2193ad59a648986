import type { ComponentType, ReactElement } from 'react';
import type { SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { onFirstUse } from '#kit';

/** The screen of each category. Its code is fetched when it is first shown. */
const SCREENS: Partial<Record<SettingsCategoryKey, ComponentType>> = {
  general: onFirstUse(async () => (await import('./general/GeneralSettings')).GeneralSettings),
};

export function renderCategory(key: SettingsCategoryKey): ReactElement | null {
  const Screen = SCREENS[key];
  return Screen ? <Screen /> : null;
}
