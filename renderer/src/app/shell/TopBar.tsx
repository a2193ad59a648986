import {
  Avatar,
  Button,
  Divider,
  Menu,
  MenuDivider,
  MenuGroup,
  MenuGroupHeader,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  Text,
  Tooltip,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { PersonRegular, SignOutRegular } from '@fluentui/react-icons';
import { useState, type ReactElement, type ReactNode } from 'react';
import { ChromeIcons } from '#data/navigation/icons';
import { findLabel, type NavKey } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import {
  CaptionButtons,
  FeedbackDialog,
  usePageMenu,
  useWindowControls,
  BREAKPOINTS,
  SIDE_WIDTH_COLLAPSED,
  TOPBAR_HEIGHT,
  useResponsiveLayout,
} from '#kit';
import { useAuth } from '#services/account';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { createTicket } from '#services/support/tickets';
import { GlobalSearch } from '../search';
import type { Select } from './select';
import { quickAddGroups } from './quickAdd';
import { ThemeModeToggle } from './ThemeModeToggle';
import { UpdateStatus } from './UpdateStatus';
import { WINDOW_BAR } from './windowBar';

const useStyles = makeStyles({
  bar: { ...WINDOW_BAR, position: 'relative', zIndex: 500, paddingInline: '20px' },
  phoneBar: {
    height: 'auto',
    minHeight: `${TOPBAR_HEIGHT + 8}px`,
    padding: 'env(safe-area-inset-top) 12px 12px',
    alignItems: 'flex-end',
  },
  // The window's buttons sit in its corner.
  flushEnd: { paddingInlineEnd: 0 },
  title: {
    minWidth: '70px',
    margin: 0,
    maxWidth: '240px',
    overflow: 'hidden',
    whiteSpace: 'nowrap',
    textOverflow: 'ellipsis',
    fontSize: '16px',
    fontWeight: tokens.fontWeightBold,
  },
  phoneTitle: { flex: 1, maxWidth: 'none', lineHeight: '34px' },
  search: { flex: 1, minWidth: '120px' },
  round: { flexShrink: 0, width: '34px', minWidth: '34px', height: '34px', padding: 0 },
  fixed: { flexShrink: 0 },
  divider: { flexGrow: 0, height: '24px', marginBlock: '5px' },
  // As wide as what is in it.
  popover: { maxWidth: 'none' },
  quickAdd: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(170px, 1fr))',
    gap: '16px 28px',
    boxSizing: 'border-box',
    width: '640px',
    maxWidth: 'calc(100vw - 24px)',
    maxHeight: 'calc(100vh - 80px)',
    overflowY: 'auto',
    padding: '12px',
  },
  groupTitle: { fontSize: '11px', fontWeight: tokens.fontWeightBold, color: tokens.colorNeutralForeground3 },
  nothing: { padding: '4px 8px', color: tokens.colorNeutralForeground3 },
  subtitle: { display: 'block', color: tokens.colorNeutralForeground3 },
});

interface TopBarProps {
  activeKey: NavKey;
  onSelect: Select;
  /** Opens the phone's navigation. */
  onOpenMenu: () => void;
}

/** The page's title, the search, and what is within reach on every page. */
export function TopBar({ activeKey, onSelect, onOpenMenu }: TopBarProps) {
  const styles = useStyles();
  const { layout, width } = useResponsiveLayout();
  const controls = useWindowControls();
  const { logout } = useAuth();
  const { canForNavKey } = usePermissions();
  useKeyboardShortcut('system.logout', () => void logout());

  const isPhone = layout === 'phone';
  const hasCaptionButtons = layout === 'desktop' && controls.isDesktopBuild;
  const hasFullActions = !isPhone && width - SIDE_WIDTH_COLLAPSED >= BREAKPOINTS.FULL_ACTIONS_MIN;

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
        {findLabel(activeKey) || 'Home'}
      </Text>
      {!isPhone && (
        <div className={styles.search}>
          {/* The checkout has a search of its own, and the cashier's hands know where Ctrl+F leads. */}
          <GlobalSearch onNavigate={onSelect} catchesCtrlF={activeKey !== 'tavo'} />
        </div>
      )}
      <UpdateStatus compact={isPhone} />
      {hasFullActions && canForNavKey('tavo') && (
        <Tooltip content="Point of Sale" relationship="description" positioning="below" withArrow>
          <Button
            appearance="primary"
            className={styles.fixed}
            icon={<ChromeIcons.AddSmall />}
            onClick={() => onSelect('tavo')}
            data-tour="add-pos"
          >
            POS
          </Button>
        </Tooltip>
      )}
      <QuickAddMenu onSelect={onSelect} />
      <GuideMenu isHome={activeKey === 'home'} />
      {layout === 'desktop' && <ThemeModeToggle className={styles.round} />}
      <Divider vertical className={styles.divider} />
      <ProfileMenu onSelect={onSelect} />
      {hasCaptionButtons && (
        <div data-tour="window-controls">
          <CaptionButtons controls={controls} />
        </div>
      )}
    </header>
  );
}

function TopBarMenu({
  name,
  tour,
  trigger,
  children,
}: {
  name: string;
  tour: string;
  trigger: ReactElement;
  children: ReactNode;
}) {
  const styles = useStyles();
  return (
    <Menu positioning="below-end">
      <Tooltip content={name} relationship="label" positioning="below" withArrow>
        <MenuTrigger disableButtonEnhancement>
          <Button appearance="subtle" shape="circular" className={styles.round} icon={trigger} data-tour={tour} />
        </MenuTrigger>
      </Tooltip>
      <MenuPopover className={styles.popover}>{children}</MenuPopover>
    </Menu>
  );
}

function QuickAddMenu({ onSelect }: { onSelect: Select }) {
  const styles = useStyles();
  const { canForNavKey } = usePermissions();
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

/** What the page on the screen adds, and on the home page the way to the makers. Without either it isn't there. */
function GuideMenu({ isHome }: { isHome: boolean }) {
  const styles = useStyles();
  const pageMenu = usePageMenu();
  const [isWriting, setIsWriting] = useState(false);
  return (
    <>
      {(isHome || pageMenu.length > 0) && (
        <TopBarMenu name="Guide and more" tour="guide" trigger={<ChromeIcons.MoreVertical />}>
          <MenuList>
            {isHome && (
              <MenuItem icon={<ChromeIcons.Chat />} onClick={() => setIsWriting(true)}>
                Send feedback
                <Text size={200} className={styles.subtitle}>
                  Tell us what's working and what isn't.
                </Text>
              </MenuItem>
            )}
            {isHome && pageMenu.length > 0 && <MenuDivider />}
            {pageMenu.map(({ key, label, icon, color, onClick }) => (
              <MenuItem key={key} icon={icon} style={{ color }} onClick={onClick}>
                {label}
              </MenuItem>
            ))}
          </MenuList>
        </TopBarMenu>
      )}
      <FeedbackDialog open={isWriting} onOpenChange={setIsWriting} send={createTicket} />
    </>
  );
}

function ProfileMenu({ onSelect }: { onSelect: Select }) {
  const styles = useStyles();
  const { user, logout } = useAuth();
  const name = user?.username || 'TAVO User';
  return (
    <TopBarMenu
      name="Profile"
      tour="profile"
      trigger={<Avatar name={name} color="colorful" size={32} className={styles.fixed} />}
    >
      <MenuList>
        <MenuItem icon={<PersonRegular />} onClick={() => onSelect('profile', 'Profile')}>
          {name}
        </MenuItem>
        <MenuDivider />
        <MenuItem icon={<SignOutRegular />} onClick={() => void logout()}>
          Sign out
        </MenuItem>
      </MenuList>
    </TopBarMenu>
  );
}
