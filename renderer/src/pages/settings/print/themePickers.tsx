/*
 * Draws two pickers for the look of printed documents, a row of theme cards and a set of colour
 * swatches. The carousel stores nothing: its caller passes the cards, the chosen key and a
 * function that draws each sketch, and hears of a click through onChoose. The swatches read the
 * colour from the settings and write it back with setPrint. Both mark the choice with
 * aria-pressed, which the carousel also uses to find the card it must scroll to.
 */
import { useEffect, useRef, type ReactNode } from 'react';
import { Button, makeStyles, mergeClasses, tokens, useFluent } from '@fluentui/react-components';
import { ChevronLeftRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { setPrint, useSettings } from '#data/settings/settingsStore';
import { SettingRow, useResponsiveLayout } from '#kit';
import { Caption } from '#kit/page/cards';
import { THEME_COLORS, type ThemeCard } from './options';

/**
 * In pixels. A card is 104px wide, so one press of an arrow moves the strip by a little more than
 * two cards.
 */
const SCROLL_STEP = 240;

const useStyles = makeStyles({
  carousel: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalXS,
    paddingBlock: tokens.spacingVerticalXS,
  },
  strip: {
    display: 'flex',
    flex: 1,
    gap: tokens.spacingHorizontalS,
    minWidth: 0,
    padding: tokens.spacingHorizontalXXS,
    overflowX: 'auto',
    scrollbarWidth: 'none',
  },
  wrapped: { flexWrap: 'wrap' },
  card: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    flex: '0 0 104px',
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXXS} ${tokens.spacingVerticalSNudge}`,
    border: `2px solid ${tokens.colorNeutralStroke3}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground2,
    color: 'inherit',
    fontFamily: 'inherit',
    fontSize: tokens.fontSizeBase200,
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground2Hover },
  },
  chosenCard: { border: `2px solid ${tokens.colorBrandStroke1}` },
  sketch: { display: 'flex', marginBottom: tokens.spacingVerticalSNudge, boxShadow: tokens.shadow2 },
  swatches: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM, padding: tokens.spacingHorizontalXS },
  swatch: {
    width: '28px',
    height: '28px',
    padding: 0,
    border: `1px solid ${tokens.colorNeutralStroke1}`,
    borderRadius: tokens.borderRadiusCircular,
    outlineOffset: '4px',
    cursor: 'pointer',
  },
  ring: { boxShadow: `0 0 0 2px ${tokens.colorNeutralBackground1}, 0 0 0 4px ${tokens.colorNeutralForeground1}` },
});

interface ThemeCarouselProps<Key> {
  themes: readonly ThemeCard<Key>[];
  chosen: Key;
  /**
   * Called for each card during every render, so it must be quick and have no side effects.
   */
  sketch: (theme: Key) => ReactNode;
  onChoose: (key: Key) => void;
}

export function ThemeCarousel<Key extends string | number>({
  themes,
  chosen,
  sketch,
  onChoose,
}: ThemeCarouselProps<Key>) {
  const styles = useStyles();
  // On a phone the cards wrap onto further lines, so nothing is left to scroll sideways, and both
  // the arrows and the first scroll are left out.
  const isPhone = useResponsiveLayout().layout === 'phone';
  // The sides of the arrows in the order in which they are rendered. A row that reads from right
  // to left places its first child at the right, so the right arrow has to come first there to
  // stand on the side it points to.
  const [first, last] = useFluent().dir === 'rtl' ? (['right', 'left'] as const) : (['left', 'right'] as const);
  const strip = useRef<HTMLDivElement>(null);

  // Brings the chosen card into view when the carousel first appears and when the layout stops
  // being that of a phone. As chosen is not a dependency, picking a card does not move the strip
  // under the pointer.
  useEffect(() => {
    // The pressed button is looked up in the page, which works because effects run after the cards
    // are rendered. With block set to nearest, the page does not move vertically if the card is
    // already within view.
    if (!isPhone) strip.current?.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest' });
  }, [isPhone]);
  // The distance is physical: a negative one moves the view to the left in either reading
  // direction, so it needs no change of sign for a right-to-left page.
  const scroll = (left: number): void => strip.current?.scrollBy({ left, behavior: 'smooth' });

  return (
    <div className={styles.carousel}>
      {!isPhone && <Arrow side={first} onScroll={scroll} />}
      <div
        ref={strip}
        role="group"
        aria-label="Theme"
        className={mergeClasses(styles.strip, isPhone && styles.wrapped)}
      >
        {themes.map(({ key, label, sub }) => (
          <button
            key={key}
            type="button"
            aria-pressed={key === chosen}
            className={mergeClasses(styles.card, key === chosen && styles.chosenCard)}
            onClick={() => onChoose(key)}
          >
            <span className={styles.sketch}>{sketch(key)}</span>
            {label}
            {sub && <Caption>{sub}</Caption>}
          </button>
        ))}
      </div>
      {!isPhone && <Arrow side={last} onScroll={scroll} />}
    </div>
  );
}

/**
 * Works with physical sides throughout: the left arrow reports -240 and the right one 240,
 * whichever of them comes first in the row.
 */
function Arrow({ side, onScroll }: { side: 'left' | 'right'; onScroll: (by: number) => void }) {
  return (
    <Button
      appearance="subtle"
      size="small"
      aria-label={`Scroll ${side}`}
      icon={side === 'left' ? <ChevronLeftRegular /> : <ChevronRightRegular />}
      onClick={() => onScroll(side === 'left' ? -SCROLL_STEP : SCROLL_STEP)}
    />
  );
}

export function ColourSwatches() {
  const styles = useStyles();
  // Compared as an exact string, so a stored colour that is not in THEME_COLORS leaves all
  // swatches unmarked.
  const chosen = useSettings().print.color;
  return (
    <SettingRow label="Theme Colour">
      <div role="group" aria-label="Theme Colour" className={styles.swatches}>
        {THEME_COLORS.map(({ color, name }) => (
          <button
            key={color}
            type="button"
            aria-label={name}
            aria-pressed={color === chosen}
            className={mergeClasses(styles.swatch, color === chosen && styles.ring)}
            style={{ backgroundColor: color }}
            onClick={() => setPrint({ color })}
          />
        ))}
      </div>
    </SettingRow>
  );
}
