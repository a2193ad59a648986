/*
 * Follows the state of the host's window and draws buttons that act on it. `useWindowControls`
 * subscribes to the host and returns its state with the actions; the caller passes that result to
 * `CaptionButtons`, which keeps no state of its own. A click only tells the host, and the buttons
 * change once the host reports the new state. Without a host nothing is followed and no button is
 * drawn.
 */
import { useEffect, useState } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import {
  DismissRegular,
  FullScreenMaximizeRegular,
  FullScreenMinimizeRegular,
  MaximizeRegular,
  SquareMultipleRegular,
  SubtractRegular,
} from '@fluentui/react-icons';
import type { HostApi, WindowState } from '#bridge/channels';
import { TOPBAR_HEIGHT } from './layout';

const hostWindow = (): HostApi['window'] | undefined => globalThis.api?.window;

/**
 * The state of the window that this page is in, and what can be done to it. In a browser tab the actions do nothing.
 */
export function useWindowControls() {
  // Until the host answers, the window counts as neither maximized nor in full screen.
  const [state, setState] = useState<WindowState>({ isMaximized: false, isFullScreen: false });

  useEffect(() => {
    const host = hostWindow();
    if (!host) return undefined;
    // The answer to `getState` can't be called off, so this flag drops one that arrives after
    // unmounting.
    let watching = true;
    const follow = (next: WindowState): void => {
      if (watching) setState(next);
    };
    // Subscribing comes before asking, so that no change can slip through between the two. If the
    // question fails, the state stays as it is until the next report.
    const stop = host.onState(follow);
    host.getState().then(follow, () => undefined);
    return () => {
      watching = false;
      stop();
    };
  }, []);

  return { isDesktopBuild: hostWindow() !== undefined, ...state, ...ACTIONS };
}

/**
 * Looks the host up at the time of the click. Without one, `?.` skips the whole chain, `catch`
 * included; a failed call is swallowed, so it doesn't surface as an unhandled rejection.
 */
const tell = (verb: 'minimize' | 'toggleMaximize' | 'close' | 'toggleFullscreen') => () =>
  void hostWindow()
    ?.[verb]()
    .catch(() => undefined);

/**
 * Made once for the module, so the functions stay the same from one render to the next.
 */
const ACTIONS = {
  minimize: tell('minimize'),
  toggleMaximize: tell('toggleMaximize'),
  close: tell('close'),
  toggleFullscreen: tell('toggleFullscreen'),
};

/**
 * The negative outline offset draws the focus ring inside the button. `close` has to be merged
 * after `button`, so that its hover and pressed colours win.
 */
const useStyles = makeStyles({
  strip: { display: 'flex', alignSelf: 'stretch', flexShrink: 0, marginInlineStart: 'auto' },
  button: {
    width: '44px',
    height: `${TOPBAR_HEIGHT}px`,
    display: 'grid',
    placeItems: 'center',
    padding: 0,
    border: 'none',
    borderRadius: 0,
    backgroundColor: 'transparent',
    color: 'inherit',
    fontSize: tokens.fontSizeBase400,
    cursor: 'default',
    ':hover': { backgroundColor: tokens.colorSubtleBackgroundHover },
    ':active': { backgroundColor: tokens.colorSubtleBackgroundPressed },
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-3px' },
  },
  close: {
    ':hover': { backgroundColor: tokens.colorStatusDangerBackground3, color: tokens.colorNeutralForegroundOnBrand },
    ':active': {
      backgroundColor: tokens.colorStatusDangerBackground3Pressed,
      color: tokens.colorNeutralForegroundOnBrand,
    },
  },
});

/**
 * The window's own buttons, for the end of a top bar. All four show in full screen; otherwise the system's title bar
 * has the others, and only the way into full screen is missing there.
 */
export function CaptionButtons({ controls }: { controls: ReturnType<typeof useWindowControls> }) {
  const styles = useStyles();
  const { isDesktopBuild, isMaximized, isFullScreen, minimize, toggleMaximize, toggleFullscreen, close } = controls;
  // Stands after `useStyles`, as hooks must run in the same order on every render.
  if (!isDesktopBuild) return null;

  const fullScreen = isFullScreen
    ? { title: 'Exit Full Screen', icon: <FullScreenMinimizeRegular />, run: toggleFullscreen }
    : { title: 'Full Screen', icon: <FullScreenMaximizeRegular />, run: toggleFullscreen };
  // The titles double as React keys, so they must differ from each other. Both looks of the second
  // button run the same toggle.
  const all = [
    { title: 'Minimize', icon: <SubtractRegular />, run: minimize },
    isMaximized
      ? { title: 'Restore Down', icon: <SquareMultipleRegular />, run: toggleMaximize }
      : { title: 'Maximize', icon: <MaximizeRegular />, run: toggleMaximize },
    fullScreen,
    { title: 'Close', icon: <DismissRegular />, run: close, danger: true },
  ];
  // `danger` is set on the close entry alone, so testing for its presence is enough to colour it.
  return (
    <div className={styles.strip}>
      {(isFullScreen ? all : [fullScreen]).map(({ title, icon, run, ...rest }) => (
        <button
          key={title}
          type="button"
          title={title}
          aria-label={title}
          className={mergeClasses(styles.button, 'danger' in rest && styles.close)}
          onClick={run}
        >
          {icon}
        </button>
      ))}
    </div>
  );
}
