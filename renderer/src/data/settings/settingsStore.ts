import { useSyncExternalStore } from 'react';
import { messageOf } from '#basics/errors';
import { notify } from '#kit/toasts/notify';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import {
  docNumberFormat,
  type AppearanceSettings,
  type CheckKey,
  type DocNumberFormat,
  type DriveSettings,
  type OnboardingSettings,
  type PrintSettings,
  type ScreenSettings,
  type SettingsVals,
  type SyncSettings,
  type TemplateMode,
} from '#shared/settings/settings';
import { createSettingsStore } from './createSettingsStore';
import { openPersistence } from './settingsPersistence';

/** Every key that is typed fails for the same reason; it is said once. */
const SAID_FOR_MS = 5000;
let saidAt = -Infinity;

function sayUnsaved(error: unknown): void {
  if (performance.now() - saidAt < SAID_FOR_MS) return;
  saidAt = performance.now();
  notify({ title: 'Could not save the settings', body: messageOf(error), intent: 'error' });
}

/** This page's settings. */
export const { getSettings, setSettings, saveSettings, resetSettings, isReady, ensureInit, subscribe } =
  createSettingsStore(openPersistence, sayUnsaved);

/** The current document; draws the view again when it changes. */
export function useSettings(): ScreenSettings {
  return useSyncExternalStore(subscribe, getSettings, getSettings);
}

/** Whether the stored values are in. A view that edits settings waits for it. */
export function useSettingsReady(): boolean {
  return useSyncExternalStore(subscribe, isReady, isReady);
}

export const toggleCheck = (key: CheckKey): void => setSettings({ checks: { [key]: !getSettings().checks[key] } });

export const setVal = <K extends keyof SettingsVals>(field: K, value: SettingsVals[K]): void =>
  setSettings({ vals: { [field]: value } });

export const setPrint = (print: Partial<PrintSettings>): void => setSettings({ print });

export const setDocNumberFormat = (docKey: string, patch: Partial<DocNumberFormat>): void =>
  setSettings({ docNumberFormats: { [docKey]: { ...docNumberFormat(getSettings(), docKey), ...patch } } });

/** Which kind of template prints by default. */
export function setDefaultTemplate(mode: TemplateMode): void {
  setSettings({ checks: { pr_thermalDefault: mode === 'thermal', pr_regDefault: mode === 'regular' } });
  setSettings({ print: { tab: mode } });
}

export const setSync = (sync: Partial<SyncSettings>): void => setSettings({ sync });
export const setDrive = (drive: Partial<DriveSettings>): void => setSettings({ drive });
export const setOnboarding = (onboarding: Partial<OnboardingSettings>): void => setSettings({ onboarding });
export const setAppearance = (appearance: Partial<AppearanceSettings>): void => setSettings({ appearance });

/** The image that documents print as the shop's logo: the print settings' own, else the business profile's. */
export const printLogoRef = ({ print, vals }: Pick<ScreenSettings, 'print' | 'vals'>): StoredImageRef | undefined =>
  print.companyLogo || vals.companyLogo;

export const printSignatureRef = ({
  print,
  vals,
}: Pick<ScreenSettings, 'print' | 'vals'>): StoredImageRef | undefined => print.signature || vals.companySignature;
