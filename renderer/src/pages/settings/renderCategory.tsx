/*
 * Turns the key of a settings category into the element of its screen. SCREENS pairs each key with
 * a component that onFirstUse makes around a dynamic import, and renderCategory picks one of them.
 * As the record covers the whole of SettingsCategoryKey, a key added to that type does not compile
 * until it has a screen here.
 */
import type { ComponentType, ReactElement } from 'react';
import type { SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { onFirstUse } from '#kit';

/** The screen of each category. Its code is loaded when it is first shown. */
const SCREENS: Record<SettingsCategoryKey, ComponentType> = {
  general: onFirstUse(async () => (await import('./general/GeneralSettings')).GeneralSettings),
  transaction: onFirstUse(async () => (await import('./transaction/TransactionSettings')).TransactionSettings),
  print: onFirstUse(async () => (await import('./print/PrintSettings')).PrintSettings),
  hardware: onFirstUse(async () => (await import('./hardware/HardwareSettings')).HardwareSettings),
  taxes: onFirstUse(async () => (await import('./taxes/TaxesSettings')).TaxesSettings),
  'tax-integration': onFirstUse(
    async () => (await import('./taxIntegration/TaxIntegrationSettings')).TaxIntegrationSettings,
  ),
  'txn-message': onFirstUse(
    async () => (await import('./messages/TransactionMessageSettings')).TransactionMessageSettings,
  ),
  party: onFirstUse(async () => (await import('./party/PartySettings')).PartySettings),
  item: onFirstUse(async () => (await import('./item/ItemSettings')).ItemSettings),
  'multi-currency': onFirstUse(async () => (await import('./currencies/MultiCurrencySettings')).MultiCurrencySettings),
  shortcuts: onFirstUse(async () => (await import('./shortcuts/KeyboardShortcutsSettings')).KeyboardShortcutsSettings),
};

export function renderCategory(key: SettingsCategoryKey): ReactElement {
  // The component is looked up and not made here, because a new component type at each call would
  // make React discard the screen with its state. The name needs its capital: JSX takes a
  // lower-case name for an HTML tag.
  const Screen = SCREENS[key];
  return <Screen />;
}
