import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { inStorage } from '#device/inStorage';
import { BANK_ACCOUNTS, ITEMS, PARTIES, useFromBooks } from '../books';
import type { NavKey } from '../navigation/nav';
import { usePermissions } from '../rights/usePermissions';
import { getSettings, setOnboarding, useSettings } from '../settings/settingsStore';
import type { ScreenSettings } from '#shared/settings/settings';

/** One of the first tasks of a new shop. It finds out by itself whether it is done. */
export interface OnboardingStep {
  key: 'business-details' | 'items' | 'parties' | 'cash-bank' | 'settings' | 'reports';
  title: string;
  description: string;
  /** The page where it is done, and what the page is called on the way there. */
  navKey: NavKey;
  navLabel: string;
  done: boolean;
  /** It is done by looking at its page; nothing has to be entered. */
  isLookedAt?: true;
}

/** The categories of the settings to look at, by what the step calls them. */
const REQUIRED_SETTINGS_CATEGORIES = { taxes: 'Taxes', print: 'Printing', general: 'Preferences' } as const;
const SETTINGS_TO_VIEW = new Intl.ListFormat('en-GB').format(Object.values(REQUIRED_SETTINGS_CATEGORIES)).toLowerCase();
const REPORTS_TO_VIEW = 3;

/** The steps of the checklist, from the books and the settings as they are now. */
export function onboardingSteps({ vals, onboarding }: Pick<ScreenSettings, 'vals' | 'onboarding'>): OnboardingStep[] {
  const categories = Object.keys(REQUIRED_SETTINGS_CATEGORIES);
  const settingsSeen = categories.filter((key) => onboarding.settingsSeen.includes(key)).length;
  const reportsSeen = onboarding.reportsSeen.length;
  return [
    {
      key: 'business-details',
      title: 'Add Your Business Details',
      description: 'Set up your business profile and basic information.',
      navKey: 'profile-manager',
      navLabel: 'Business Profile Manager',
      done: !!vals.companyAddress && !!vals.companyPhone,
    },
    {
      key: 'items',
      title: 'Add Items / Products',
      description: 'Add your products or services to start selling.',
      navKey: 'items',
      navLabel: 'Items',
      done: ITEMS.length > 0,
    },
    {
      key: 'parties',
      title: 'Add Parties / Customers',
      description: 'Add your customers and suppliers.',
      navKey: 'party-details',
      navLabel: 'Party Details',
      done: PARTIES.length > 0,
    },
    {
      key: 'cash-bank',
      title: 'Set Up Cash & Bank Accounts',
      description: 'Add your bank and cash accounts.',
      navKey: 'bank-accounts',
      navLabel: 'Bank Accounts',
      done: BANK_ACCOUNTS.length > 0,
    },
    {
      key: 'settings',
      title: 'Complete Your Settings',
      description: `Configure ${SETTINGS_TO_VIEW} to match how you work.${progress(settingsSeen, categories.length, 'done')}`,
      navKey: 'settings',
      navLabel: 'Settings',
      done: settingsSeen === categories.length,
      isLookedAt: true,
    },
    {
      key: 'reports',
      title: 'Explore Reports',
      description: `Open ${REPORTS_TO_VIEW} different reports to see how your business is doing.${progress(reportsSeen, REPORTS_TO_VIEW, 'opened')}`,
      navKey: 'reports',
      navLabel: 'Reports',
      done: reportsSeen >= REPORTS_TO_VIEW,
      isLookedAt: true,
    },
  ];
}

const progress = (count: number, needed: number, word: string): string =>
  count > 0 && count < needed ? ` (${count}/${needed} ${word})` : '';

/** Notes that a report or a category of the settings was opened. */
export function noteSeen(list: 'reportsSeen' | 'settingsSeen', key: string): void {
  const seen = getSettings().onboarding[list];
  if (!seen.includes(key)) setOnboarding({ [list]: [...seen, key] });
}

/** The checklist, which follows the books and the settings. */
export function useOnboardingSteps() {
  const { vals, onboarding } = useSettings();
  return useFromBooks(
    () => {
      const steps = onboardingSteps({ vals, onboarding });
      const completedCount = steps.filter(({ done }) => done).length;
      return {
        steps,
        completedCount,
        totalCount: steps.length,
        allComplete: completedCount === steps.length,
        /** A whole number. */
        percent: Math.round((completedCount / steps.length) * 100),
      };
    },
    [vals, onboarding],
    'items',
    'parties',
    'bankAccounts',
  );
}

/** What somebody has put away for good. This computer's browser keeps it, not the shop, so it outlasts a sign-out. */
export const PUT_AWAY = { checklist: 'onboardingDashboard', betaNotice: 'tavo.betaNotice.dismissed' };
const listeners = new Listeners();

function setDismissed(isDismissed: boolean): void {
  inStorage((storage) => storage.setItem(PUT_AWAY.checklist, isDismissed ? '1' : '0'));
  listeners.tell();
}

const isDismissed = (): boolean => localStorage.getItem(PUT_AWAY.checklist) === '1';

/** Whether the home page shows the checklist. Who may not set up the shop has none. */
export function useChecklist(): 'open' | 'closed' | 'none' {
  const isClosed = useSyncExternalStore(listeners.add, isDismissed);
  if (!usePermissions().can('settings', 'edit')) return 'none';
  return isClosed ? 'closed' : 'open';
}

export const dismissOnboarding = (): void => setDismissed(true);
export const resumeOnboarding = (): void => setDismissed(false);
