/*
 * Runs the main window: which page is open, how one leads to another, and in which order things
 * happen at the start. Each change of page goes through `leave` and ends in one `Place` state.
 * `ready` mounts the shell, which the splash covers until `done`. Then the beta notice takes the
 * splash's place and the open sales are looked up. Once the notice is over, `isWelcomed` lets the
 * tours and the restore notice come.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { ensureHistory, tellOfInterruptedWrites, useHistory } from '#data/books';
import { useDraftAuthor } from '#data/drafts/useDraftAuthor';
import { holdNavIntent } from '#data/navigation/intent';
import { findLabel, isNavKey, pageFor, type NavKey } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { getSettings, setOnboarding } from '#data/settings/settingsStore';
import { useBack } from '#kit';
import { useSharedRoster } from '#services/sync/roster';
import { TourProvider } from '#services/tours';
import { useLeavePage } from '#services/updates/useLeavePage';
import { analyticsService } from '#services/usage/analyticsService';
import { PageRights, readsHistory, renderRoute } from '../routes';
import { AppShell } from '../shell/AppShell';
import { openPosWindow } from '../shell/openPosWindow';
import { BetaNoticeDialog } from './BetaNoticeDialog';
import { HydrationSplash } from './HydrationSplash';
import { useMainWindowRequests } from './mainWindow';
import { tellOfOpenSales } from './openSales';
import { RestoreNotice } from './RestoreNotice';
import { useSplashGate } from './splashGate';

/**
 * Places form a chain: after home, then page A, then page B, the state is B with A before it and
 * home before that, so Back works step by step.
 */
interface Place {
  activeKey: NavKey;
  /** The page's name on the menu entry or link that opened it. */
  activeLabel: string;
  /** Where the Back button leads. */
  before?: Place;
}

/** The main window of a signed-in user. */
export function MainApp() {
  // React calls `landingPlace` for the first render only, before the effect below clears the
  // landing key.
  const [{ activeKey, activeLabel, before }, setPlace] = useState(landingPlace);
  const { leave, question } = useLeavePage();
  const handleNavigate = useCallback(
    (key: NavKey, label: string) => {
      // Different keys can belong to one page. Then only key and label change: nothing is left, so
      // nothing is asked, and Back gets no extra step.
      const isSamePage = pageFor(key) === pageFor(activeKey);
      const go = (): void =>
        setPlace((place) => ({ activeKey: key, activeLabel: label, before: isSamePage ? place.before : place }));
      if (isSamePage) return go();
      // Taken before the question; the function it returns runs only when `leave` calls back, and
      // before the page changes.
      const showRecord = holdNavIntent();
      leave(() => {
        showRecord();
        go();
      });
    },
    [activeKey, leave],
  );
  // False means that there is nowhere to go back to. Otherwise the whole earlier place returns,
  // along with its own `before`.
  useBack(() => {
    if (!before) return false;
    leave(() => setPlace(before));
  });
  const permissions = usePermissions();
  const { id: personId } = useDraftAuthor();
  const { ready, done } = useSplashGate();
  const [isWelcomed, setIsWelcomed] = useState(false);
  // A page that reads the history counts as there only once the history is whole; until then no
  // tour starts on it.
  const hasPage = useHistory().kind === 'whole' || !readsHistory(activeKey);
  useSharedRoster();
  useMainWindowRequests(handleNavigate);

  useEffect(() => {
    // The landing page is meant for one start only.
    if (getSettings().onboarding.landingKey) setOnboarding({ landingKey: null });
    void ensureHistory();
    // If the host can't answer now, the next start asks again.
    tellOfInterruptedWrites().catch(() => undefined);
    analyticsService.track('app_open');
  }, []);
  // As effect events, this and `openCheckout` see the latest rights and page without being
  // dependencies, so a change in them doesn't look up the open sales again.
  const mayAddOn = useEffectEvent(
    (page: NavKey) => permissions.canForNavKey(page, 'add') && permissions.canForNavKey(page),
  );
  // If no checkout window opens, the checkout opens as a page in this one.
  const openCheckout = useEffectEvent(() => openPosWindow() || handleNavigate('tavo', findLabel('tavo')));
  useEffect(() => {
    // Only now: the checkouts that are open take back what they had first. If this fails, they still do.
    if (!done) return;
    // Another person or an unmount aborts the signal, so that the lookup can stop for whoever is
    // gone.
    const signedIn = new AbortController();
    tellOfOpenSales(
      personId,
      signedIn.signal,
      (page) => mayAddOn(page),
      () => openCheckout(),
    ).catch(() => undefined);
    return () => signedIn.abort();
  }, [done, personId]);
  // `activeKey` isn't read inside, but as a dependency it makes a move between two keys with the
  // same label count as a new view.
  useEffect(() => {
    if (ready) analyticsService.track('screen_view', { screen_name: activeLabel });
  }, [ready, activeKey, activeLabel]);

  return (
    <>
      {ready && (
        <TourProvider activeKey={activeKey} readyToLaunch={done && isWelcomed && hasPage}>
          <AppShell activeKey={activeKey} onNavigate={handleNavigate}>
            <PageRights page={activeKey}>
              {(rights) => renderRoute(activeKey, activeLabel, handleNavigate, rights)}
            </PageRights>
          </AppShell>
        </TourProvider>
      )}
      {done ? <BetaNoticeDialog onOver={() => setIsWelcomed(true)} /> : <HydrationSplash />}
      {isWelcomed && permissions.can('sync', 'edit') && <RestoreNotice />}
      {question}
    </>
  );
}

/**
 * A landing key that is unset or no longer known leads to the home page.
 */
function landingPlace(): Place {
  const { landingKey } = getSettings().onboarding;
  const activeKey = landingKey && isNavKey(landingKey) ? landingKey : 'home';
  return { activeKey, activeLabel: activeKey === 'profile-manager' ? 'Business Profile Manager' : 'Home' };
}
