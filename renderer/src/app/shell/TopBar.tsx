/*
 * Draws the bar above every page and decides by layout and width which buttons it has room for.
 * `TopBar` works out these conditions once and passes them down, so the smaller components don't
 * measure anything themselves. Quick add, the guide and the profile share one frame, `TopBarMenu`,
 * and differ only in their content. The search, the setup button, quick add and the profile change
 * the page through the same `onSelect`, while signing out takes a separate path through
 * `useLeavePage`.
 */
import {
  Button,
  Divider,
  Menu,
  MenuDivider,
  MenuGroup,
  MenuGroupHeader,
  MenuItem,
  MenuItemSwitch,
  MenuList,
  MenuPopover,
  MenuTrigger,
  Text,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { CheckmarkRegular, PersonRegular, RocketRegular, SignOutRegular } from '@fluentui/react-icons';
import { useState, type ReactElement, type ReactNode } from 'react';
import { ChromeIcons } from '#data/navigation/icons';
import { findLabel, type NavKey } from '#data/navigation/nav';
import { resumeOnboarding, useChecklist, useOnboardingSteps } from '#data/onboarding/onboarding';
import { usePermissions } from '#data/rights/usePermissions';
import {
  CaptionButtons,
  FeedbackDialog,
  PersonAvatar,
  usePageMenu,
  useWindowControls,
  BREAKPOINTS,
  SIDE_WIDTH_COLLAPSED,
  TOPBAR_HEIGHT,
  WINDOW_HEIGHT,
  useResponsiveLayout,
  windowUpTo,
  Tip,
  ONE_LINE,
} from '#kit';
import { useAuth, useServiceAway } from '#services/account';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { createTicket } from '#services/support/tickets';
import { useTour } from '#services/tours';
import { useLeavePage } from '#services/updates/useLeavePage';
import { GlobalSearch } from '../search';
import type { Select } from './select';
import { quickAddGroups } from './quickAdd';
import { ThemeModeToggle } from './ThemeModeToggle';
import { UpdateStatus } from './UpdateStatus';
import { useReturnToChecklist } from './returnToChecklist';
import { WINDOW_BAR } from './windowBar';

/** How far a menu stays from the edge of a phone's screen, in pixels. */
const GAP_TO_EDGE = 8;

/**
 * The quick-add grid fits as many columns of at least 170 pixels as it can. At its full 640
 * pixels, 616 remain inside the padding, enough for three columns with two gaps of 24 (558) but
 * not for four (752). The space kept free beside it is 2 × 8 + 10 = 26 pixels, so in a container
 * of 360 pixels the grid is 334 wide and shows a single column.
 */
const useStyles = makeStyles({
  bar: { ...WINDOW_BAR, position: 'relative', zIndex: 500, paddingInline: tokens.spacingHorizontalXL },
  phoneBar: {
    height: 'auto',
    minHeight: `${TOPBAR_HEIGHT + 8}px`,
    padding: `env(safe-area-inset-top) ${tokens.spacingHorizontalM} ${tokens.spacingVerticalM}`,
    alignItems: 'flex-end',
  },
  // The buttons that minimise and close the window touch the window's corner.
  flushEnd: { paddingInlineEnd: 0 },
  // One width for all titles, so that the search box stays where it is from page to page.
  title: {
    width: '240px',
    minWidth: '70px',
    margin: 0,
    ...ONE_LINE,
    fontSize: tokens.fontSizeBase400,
    fontWeight: tokens.fontWeightSemibold,
  },
  // As high as the buttons, and there it has room for two lines.
  phoneTitle: {
    display: 'grid',
    alignContent: 'center',
    flex: 1,
    width: 'auto',
    height: '34px',
    lineHeight: '17px',
    whiteSpace: 'normal',
    textWrap: 'balance',
    // The longest names fit on two lines.
    [windowUpTo(380)]: { fontSize: tokens.fontSizeBase300 },
  },
  search: { flex: 1, minWidth: '120px' },
  round: { flexShrink: 0, width: '34px', minWidth: '34px', height: '34px', padding: 0 },
  fixed: { flexShrink: 0 },
  divider: { flexGrow: 0, height: '24px', marginBlock: tokens.spacingVerticalXS },
  // The popover is as wide as its content.
  popover: { maxWidth: 'none' },
  quickAdd: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(170px, 1fr))',
    gap: `${tokens.spacingVerticalL} ${tokens.spacingHorizontalXXL}`,
    boxSizing: 'border-box',
    width: '640px',
    // The popover's own frame takes 10 pixels more.
    maxWidth: `calc(100cqi - ${2 * GAP_TO_EDGE + 10}px)`,
    maxHeight: `calc(${WINDOW_HEIGHT} - 80px)`,
    overflowY: 'auto',
    padding: tokens.spacingHorizontalM,
  },
  groupTitle: {
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    color: tokens.colorNeutralForeground3,
  },
  nothing: {
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    color: tokens.colorNeutralForeground3,
  },
  subtitle: { display: 'block', color: tokens.colorNeutralForeground3 },
});

interface TopBarProps {
  activeKey: NavKey;
  /**
   * Takes the page's key and, from some callers, its label as well.
   */
  onSelect: Select;
  /** Opens the drawer that holds the navigation on a phone. */
  onOpenMenu: () => void;
}

/** The page's title, the search, and the buttons that every page has. */
export function TopBar({ activeKey, onSelect, onOpenMenu }: TopBarProps) {
  const styles = useStyles();
  // `layout` picks the kind of bar, and `width` settles the finer question of whether the POS
  // button fits.
  const { layout, width } = useResponsiveLayout();
  const controls = useWindowControls();
  const { logout } = useAuth();
  const { canForNavKey } = usePermissions();
  const { leave, question } = useLeavePage();
  // `leave` gets the logout as a callback, so the hook decides when it runs. `question` comes from
  // the same hook and has to stay in the header's output, or whatever the hook wants to ask would
  // never appear. Call `signOut` rather than `logout` from anything new in this bar.
  const signOut = (): void => leave(() => void logout());
  // Registered for the page and, as `inDialog`, for an open dialog too. Both run the same function
  // as the item in the profile menu, so the shortcut can't skip `leave`.
  useKeyboardShortcut('system.logout', signOut, { inDialog: signOut });
  useReturnToChecklist(activeKey, onSelect);
  // `||` instead of `??`, so that an empty label also falls back to the home title. The guide menu
  // uses this title in its text as well.
  const title = findLabel(activeKey) || 'Home';

  const isPhone = layout === 'phone';
  // Two conditions, because a browser window has its own buttons even when it is wide enough for
  // the desktop layout. The same flag removes the padding at the bar's end, which keeps the
  // buttons in the corner.
  const hasCaptionButtons = layout === 'desktop' && controls.isDesktopBuild;
  // Only the collapsed navigation's width is subtracted, even while the navigation is expanded: it
  // then covers part of the page and takes no further room from it.
  const hasFullActions = !isPhone && width - SIDE_WIDTH_COLLAPSED >= BREAKPOINTS.FULL_ACTIONS_MIN;

  // `mergeClasses` lets later classes win, so the phone's styles must come after the general ones.
  // `phoneBar` and `flushEnd` never meet, as they need different layouts.
  return (
    <header className={mergeClasses(styles.bar, isPhone && styles.phoneBar, hasCaptionButtons && styles.flushEnd)}>
      {isPhone && (
        <Button
          appearance="subtle"
          className={styles.round}
          icon={<ChromeIcons.Menu />}
          aria-label="Open the navigation"
          onClick={onOpenMenu}
          data-tour="menu"
        />
      )}
      <Text as="h1" className={mergeClasses(styles.title, isPhone && styles.phoneTitle)}>
        {title}
      </Text>
      {!isPhone && (
        <div className={styles.search}>
          {/* On the checkout, Ctrl+F belongs to its own item search. */}
          {/* A shortcut may open another page while the results lie open. */}
          <GlobalSearch key={activeKey} onNavigate={onSelect} catchesCtrlF={activeKey !== 'tavo'} />
        </div>
      )}
      <ResumeSetup compact={isPhone} onSelect={onSelect} />
      <UpdateStatus compact={isPhone} />
      {hasFullActions && canForNavKey('tavo') && (
        <Tip content="Point of Sale" relationship="description" positioning="below">
          <Button
            appearance="primary"
            className={styles.fixed}
            icon={<ChromeIcons.AddSmall />}
            onClick={() => onSelect('tavo')}
            data-tour="add-pos"
          >
            POS
          </Button>
        </Tip>
      )}
      <QuickAddMenu onSelect={onSelect} />
      <GuideMenu isHome={activeKey === 'home'} title={title} />
      {layout === 'desktop' && <ThemeModeToggle className={styles.round} />}
      <Divider vertical className={styles.divider} />
      <ProfileMenu onSelect={onSelect} onSignOut={signOut} />
      {hasCaptionButtons && (
        <div data-tour="window-controls">
          <CaptionButtons controls={controls} />
        </div>
      )}
      {question}
    </header>
  );
}

/**
 * The common frame of the bar's menus: a round icon button with a tooltip, and a popover that
 * opens below it, aligned to its end. `Tip` goes around `MenuTrigger`, which in turn goes around
 * the button, so that a single button both shows the tooltip and opens the menu.
 */
function TopBarMenu({
  name,
  tour,
  trigger,
  children,
}: {
  /**
   * The button shows no text, so this is also its label.
   */
  name: string;
  /**
   * Ends up as the button's `data-tour` attribute. Renaming it breaks any tour step that looks for
   * the old value.
   */
  tour: string;
  /**
   * Only the picture inside the button, not the button itself. Clicks are handled by the frame.
   */
  trigger: ReactElement;
  children: ReactNode;
}) {
  const styles = useStyles();
  return (
    <Menu positioning={{ position: 'below', align: 'end', overflowBoundaryPadding: GAP_TO_EDGE }}>
      <Tip content={name} relationship="label" positioning="below">
        <MenuTrigger disableButtonEnhancement>
          <Button appearance="subtle" shape="circular" className={styles.round} icon={trigger} data-tour={tour} />
        </MenuTrigger>
      </Tip>
      <MenuPopover className={styles.popover}>{children}</MenuPopover>
    </Menu>
  );
}

function QuickAddMenu({ onSelect }: { onSelect: Select }) {
  const styles = useStyles();
  const { canForNavKey } = usePermissions();
  // The rights check is passed in, so the groups arrive already cut down to what the user may
  // open. When none are left, a short note shows and the list stays in place but hidden.
  const groups = quickAddGroups(canForNavKey);
  return (
    <TopBarMenu name="Quick add" tour="quick-add" trigger={<ChromeIcons.Add />}>
      {groups.length === 0 && <div className={styles.nothing}>Your role can't add anything.</div>}
      <MenuList className={styles.quickAdd} hidden={groups.length === 0}>
        {groups.map(({ title, items }) => (
          <MenuGroup key={title}>
            <MenuGroupHeader className={styles.groupTitle}>{title}</MenuGroupHeader>
            {items.map(({ key, label }) => (
              <MenuItem key={key} onClick={() => onSelect(key, label)}>
                {label}
              </MenuItem>
            ))}
          </MenuGroup>
        ))}
      </MenuList>
    </TopBarMenu>
  );
}

/** Leads back to a new shop's setup checklist after the user has closed it unfinished. */
function ResumeSetup({ compact, onSelect }: { compact: boolean; onSelect: Select }) {
  const styles = useStyles();
  const { completedCount, totalCount, allComplete } = useOnboardingSteps();
  // `useChecklist` is a hook and has to run on every render, which is why it stands on the left of
  // `||`. With the two conditions swapped, it would be skipped as soon as all steps are complete,
  // and React would fail on the changed number of hooks.
  if (useChecklist() !== 'closed' || allComplete) return null;
  // The setup is resumed before the page changes, so the home page opens with the new state
  // already set.
  const resume = (): void => {
    resumeOnboarding();
    onSelect('home', 'Home');
  };
  // The tooltip only describes the button and doesn't name it. In the compact form the text is
  // gone, so `aria-label` supplies the name; otherwise the visible text does.
  return (
    <Tip
      content={`Finish setting up your business — ${completedCount} of ${totalCount} onboarding steps complete. Pick up right where you left off.`}
      relationship="description"
      positioning="below"
    >
      <Button
        appearance="outline"
        className={styles.fixed}
        icon={<RocketRegular />}
        aria-label={compact ? 'Resume onboarding setup' : undefined}
        onClick={resume}
      >
        {compact ? undefined : 'Resume Setup'}
      </Button>
    </Tip>
  );
}

/**
 * Starts the tour of the current page and shows the commands that the page adds. The home page also has feedback to the
 * makers here, and whether tours start by themselves.
 */
function GuideMenu({ isHome, title }: { isHome: boolean; title: string }) {
  const styles = useStyles();
  const pageMenu = usePageMenu();
  // Automatic tours count as on when the hook doesn't say. The menu keeps its switches as lists of
  // checked values, so the setting is translated both ways: `true` becomes `['auto']`, and a
  // change to `[]` has length 0 and reports `false`. The handler doesn't look at the switch's
  // name, which works while `tours` is the only one; a second switch would need that check.
  // Without `setAuto`, a change does nothing.
  const { startTour, autoOn = true, setAuto } = useTour();
  // Kept here and not inside the menu, because choosing an item closes the menu and removes its
  // content. The feedback dialog stands beside the menu for the same reason, and stays open after
  // it has closed.
  const [isWriting, setIsWriting] = useState(false);
  return (
    <>
      <TopBarMenu name="Guide and more" tour="guide" trigger={<ChromeIcons.MoreVertical />}>
        <MenuList
          checkedValues={{ tours: autoOn ? ['auto'] : [] }}
          onCheckedValueChange={(_event, { checkedItems }) => setAuto?.(checkedItems.length > 0)}
        >
          <MenuItem icon={<CheckmarkRegular />} onClick={startTour}>
            Take a tour
            <Text size={200} className={styles.subtitle}>
              Guided walkthrough of {title}.
            </Text>
          </MenuItem>
          {isHome && (
            <>
              <MenuItem icon={<ChromeIcons.Chat />} onClick={() => setIsWriting(true)}>
                Send feedback
                <Text size={200} className={styles.subtitle}>
                  Tell us what's working and what isn't.
                </Text>
              </MenuItem>
              <MenuDivider />
              <MenuItemSwitch name="tours" value="auto" persistOnClick>
                Auto-show tours on new screens
              </MenuItemSwitch>
            </>
          )}
          {pageMenu.length > 0 && <MenuDivider />}
          {pageMenu.map(({ key, label, icon, color, onClick }) => (
            <MenuItem key={key} icon={icon} style={{ color }} onClick={onClick}>
              {label}
            </MenuItem>
          ))}
        </MenuList>
      </TopBarMenu>
      <FeedbackDialog open={isWriting} onOpenChange={setIsWriting} send={createTicket} />
    </>
  );
}

function ProfileMenu({ onSelect, onSignOut }: { onSelect: Select; onSignOut: () => void }) {
  const styles = useStyles();
  const { user } = useAuth();
  // Covers both a missing user and an empty name, so the avatar and the first item have something
  // to show.
  const name = user?.username || 'TAVO User';
  return (
    <TopBarMenu
      name="Profile"
      tour="profile"
      trigger={<PersonAvatar name={name} color="colorful" size={32} className={styles.fixed} />}
    >
      <MenuList>
        <MenuItem icon={<PersonRegular />} onClick={() => onSelect('profile', 'Profile')}>
          {name}
        </MenuItem>
        <MenuDivider />
        <SignOutItem onSignOut={onSignOut} />
      </MenuList>
    </TopBarMenu>
  );
}

/** Warns beforehand. A question after the click would wait for whoever comes next. */
function SignOutItem({ onSignOut }: { onSignOut: () => void }) {
  const styles = useStyles();
  // Adds only the warning. The item stays enabled, so the user can still sign out while the
  // service is away.
  const isAway = useServiceAway();
  return (
    <MenuItem icon={<SignOutRegular />} onClick={onSignOut}>
      Sign out
      {isAway && (
        <Text size={200} className={styles.subtitle}>
          Nobody can sign in until the TAVO service is back.
        </Text>
      )}
    </MenuItem>
  );
}
