import { useSyncExternalStore } from 'react';
import { messageOf } from '#basics/errors';
import { notify } from '#kit/toasts/notify';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import * as stock from '#shared/rules/stock';
import {
  docNumberFormat,
  type AppearanceSettings,
  type CheckKey,
  type DocNumberFormat,
  type DriveSettings,
  type HardwareSettings,
  type OnboardingSettings,
  type PrintSettings,
  type ScreenSettings,
  type SettingsVals,
  type SyncSettings,
  type TemplateMode,
} from '#shared/settings/settings';
import { createSettingsStore } from './createSettingsStore';
import { openPersistence } from './settingsPersistence';

/**
 * Each typed letter is a change of its own, and all fail for the same reason. The message is shown once in this time.
 */
const SAID_FOR_MS = 5000;
let saidAt = -Infinity;

function sayUnsaved(error: unknown): void {
  if (performance.now() - saidAt < SAID_FOR_MS) return;
  saidAt = performance.now();
  notify({ title: 'Could not save the settings', body: messageOf(error), intent: 'error' });
}

/** The one settings store of this page. */
export const { getSettings, setSettings, saveSettings, resetSettings, isReady, ensureInit, subscribe } =
  createSettingsStore(openPersistence, sayUnsaved);

/** The current document. The component is drawn again whenever it changes. */
export function useSettings(): ScreenSettings {
  return useSyncExternalStore(subscribe, getSettings, getSettings);
}

/** Whether the stored settings are loaded. A view that edits settings waits for that. */
export function useSettingsReady(): boolean {
  return useSyncExternalStore(subscribe, isReady, isReady);
}

/** Whether a sale may take more than there is: the shop allows that, or it doesn't count its stock. */
export const sellsWithoutStock = (settings: ScreenSettings = getSettings()): boolean =>
  stock.sellsWithoutStock(settings);

export const toggleCheck = (key: CheckKey): void => setSettings({ checks: { [key]: !getSettings().checks[key] } });

export const setVal = <K extends keyof SettingsVals>(field: K, value: SettingsVals[K]): void =>
  setSettings({ vals: { [field]: value } });

export const setPrint = (print: Partial<PrintSettings>): void => setSettings({ print });

/** Rejects if the change can't be stored, so that the page only says "set as the default" when it is. */
export const setHardware = (hardware: Partial<HardwareSettings>): Promise<void> => saveSettings({ hardware });

export const setDocNumberFormat = (docKey: string, patch: Partial<DocNumberFormat>): void =>
  setSettings({ docNumberFormats: { [docKey]: { ...docNumberFormat(getSettings(), docKey), ...patch } } });

/** Chooses which kind of template is printed by default. */
export function setDefaultTemplate(mode: TemplateMode): void {
  setSettings({ checks: { pr_thermalDefault: mode === 'thermal', pr_regDefault: mode === 'regular' } });
  setSettings({ print: { tab: mode } });
}

export const setSync = (sync: Partial<SyncSettings>): void => setSettings({ sync });
export const setDrive = (drive: Partial<DriveSettings>): void => setSettings({ drive });
export const setOnboarding = (onboarding: Partial<OnboardingSettings>): void => setSettings({ onboarding });
export const setAppearance = (appearance: Partial<AppearanceSettings>): void => setSettings({ appearance });

/** The logo on printed documents: the one of the print settings, else that of the business profile. */
export const printLogoRef = ({ print, vals }: Pick<ScreenSettings, 'print' | 'vals'>): StoredImageRef | undefined =>
  print.companyLogo || vals.companyLogo;

export const printSignatureRef = ({
  print,
  vals,
}: Pick<ScreenSettings, 'print' | 'vals'>): StoredImageRef | undefined => print.signature || vals.companySignature;
