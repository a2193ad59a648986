/*
 * Holds which page the main window shows and renders it inside the shell. The splash gate decides
 * when: the shell appears once `ready`, and the splash gives way to the beta notice once `done`.
 * Navigation from the shell, from pages and from requests to the main window all ends in the same
 * `navigate`.
 */
import { useCallback, useEffect, useState } from 'react';
import { ensureHydrated } from '../data';
import { isNavKey, type NavKey } from '../navigation/nav';
import { usePermissions } from '../permissions/usePermissions';
import { renderRoute } from '../routes';
import { getSettings, setOnboarding } from '../settings/settingsStore';
import { AppShell } from '../shell/AppShell';
import { analyticsService } from '../usage/analyticsService';
import { BetaNoticeDialog } from './BetaNoticeDialog';
import { HydrationSplash } from './HydrationSplash';
import { useMainWindowRequests } from './mainWindow';
import { useSharedRoster } from './roster';
import { useSplashGate } from './splashGate';

interface Place {
  key: NavKey;
  /** As the control that led here called it. */
  label: string;
}

/** The main window of a signed-in user. */
export function MainApp() {
  const [place, setPlace] = useState(landingPlace);
  // Returning the same object for an unchanged place avoids a second `screen_view` for it.
  const navigate = useCallback((key: NavKey, label: string) => setPlace((now) => (now.key === key && now.label === label ? now : { key, label })), []);
  const permissions = usePermissions();
  const { ready, done } = useSplashGate();
  useSharedRoster();
  useMainWindowRequests(navigate);

  // Runs after the first render, when `landingPlace` has already read the key that is cleared
  // here.
  useEffect(() => {
    // It steers one opening only.
    if (getSettings().onboarding.landingKey) setOnboarding({ landingKey: null });
    void ensureHydrated();
    analyticsService.track('app_open');
  }, []);
  // Moves made before the shell shows aren't tracked one by one; the place current at `ready` is.
  useEffect(() => {
    if (ready) analyticsService.track('screen_view', { screen_name: place.label });
  }, [ready, place]);

  return (
    <>
      {ready && (
        <AppShell activeKey={place.key} onNavigate={navigate}>
          {renderRoute(place.key, place.label, navigate, permissions)}
        </AppShell>
      )}
      {done ? <BetaNoticeDialog /> : <HydrationSplash />}
    </>
  );
}

/**
 * An unset or unknown key leads to `home`.
 */
function landingPlace(): Place {
  const { landingKey } = getSettings().onboarding;
  const key = landingKey && isNavKey(landingKey) ? landingKey : 'home';
  return { key, label: key === 'profile-manager' ? 'Business Profile Manager' : 'Home' };
}
