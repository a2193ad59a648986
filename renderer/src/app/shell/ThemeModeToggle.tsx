/*
 * Shows the current theme mode as a round button and moves to the next mode on each click,
 * starting over after the last. The mode is read from the settings store and written back through
 * `setAppearance`, so the button keeps no state of its own.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { setAppearance, useSettings } from '#data/settings/settingsStore';
import { Tip } from '#kit';
import { THEME_MODES } from '#kit/theme/themeModes';

/**
 * The animation runs when the span is mounted. The span's `key` is the mode's key, so each change
 * of mode mounts a new one and plays it again.
 */
const useStyles = makeStyles({
  icon: {
    display: 'grid',
    animationName: {
      from: { opacity: 0, transform: 'rotate(-120deg) scale(0.6)' },
      to: { opacity: 1, transform: 'none' },
    },
    animationDuration: '0.32s',
    animationTimingFunction: 'cubic-bezier(0.16, 1, 0.3, 1)',
  },
});

export function ThemeModeToggle({ className }: { className?: string }) {
  const styles = useStyles();
  const { themeMode } = useSettings().appearance;
  // `findIndex` gives -1 for a mode that is not in the list, and `Math.max` turns that into the
  // first mode.
  const place = Math.max(
    0,
    THEME_MODES.findIndex(({ key }) => key === themeMode),
  );
  const current = THEME_MODES[place] ?? THEME_MODES[0];
  // With three modes, place 2 leads to (2 + 1) % 3 = 0, the first one.
  const next = THEME_MODES[(place + 1) % THEME_MODES.length] ?? THEME_MODES[0];
  return (
    <Tip content={`Theme: ${current.label} — switch to ${next.label}`} relationship="inaccessible" positioning="below">
      <Button
        appearance="subtle"
        shape="circular"
        className={className}
        aria-label={`Theme: ${current.label}. Switch to ${next.label}.`}
        icon={
          <span key={current.key} className={styles.icon}>
            {current.icon}
          </span>
        }
        onClick={() => setAppearance({ themeMode: next.key })}
        data-tour="theme-toggle"
      />
    </Tip>
  );
}
