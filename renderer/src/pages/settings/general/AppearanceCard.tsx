/*
 * Lets the user set theme, accent, text size and language. Each control reads its value from the
 * settings store and writes a change straight back, so there is no draft and no save step. The
 * card keeps no state of its own and shows a choice once the store has it.
 */
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { setAppearance, useSettings } from '#data/settings/settingsStore';
import { LANGUAGES, languageInfo, type Language } from '#data/translations/languages';
import { useT } from '#data/translations/useT';
import { Dropdown, SegmentedControl, SettingRow, Tip } from '#kit';
import { ACCENT_THEMES, FONT_SIZES } from '#kit/theme/accents';
import { THEME_MODES } from '#kit/theme/themeModes';
import { Card } from '../parts/layout';

/**
 * The button's text colour is set to the accent, and both the fill and the ring take it through
 * currentColor. The first shadow covers 2px in the background colour and the second reaches 4px,
 * which leaves a gap of 2px and a ring of 2px.
 */
const useStyles = makeStyles({
  swatches: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM, padding: tokens.spacingHorizontalXS },
  swatch: {
    width: '26px',
    height: '26px',
    padding: 0,
    border: 'none',
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: 'currentColor',
    outlineOffset: '5px',
    cursor: 'pointer',
  },
  chosen: { boxShadow: `0 0 0 2px ${tokens.colorNeutralBackground1}, 0 0 0 4px currentColor` },
  language: { minWidth: '190px' },
});

/**
 * A native name "Deutsch" with the name "German" gives "Deutsch (German)", so a language can be
 * found by either.
 */
const bothNames = ({ native, name }: Language): string => `${native} (${name})`;

export function AppearanceCard() {
  const styles = useStyles();
  const t = useT();
  const { appearance } = useSettings();
  // Looks up the full entry for the stored code, because the dropdown below needs its native name
  // as well as its code.
  const language = languageInfo(appearance.language);
  // Each handler passes only the field it changes. The swatches have no text, so the tip supplies
  // their accessible name and aria-pressed tells which one is chosen. For English the dropdown is
  // given the native name alone as its text; for other languages none is passed.
  return (
    <Card title={t('Appearance')}>
      <SettingRow label={t('Theme')} sub="Light, dark, or follow your system setting">
        <SegmentedControl
          label={t('Theme')}
          options={THEME_MODES}
          value={appearance.themeMode}
          onChange={(themeMode) => setAppearance({ themeMode })}
        />
      </SettingRow>
      <SettingRow label={t('Accent Colour')} sub="The brand colour used across buttons, links and highlights">
        <div role="group" aria-label={t('Accent Colour')} className={styles.swatches}>
          {ACCENT_THEMES.map(({ key, label, color }) => (
            <Tip key={key} content={label} relationship="label">
              <button
                type="button"
                className={mergeClasses(styles.swatch, key === appearance.accent && styles.chosen)}
                style={{ color }}
                aria-pressed={key === appearance.accent}
                onClick={() => setAppearance({ accent: key })}
              />
            </Tip>
          ))}
        </div>
      </SettingRow>
      <SettingRow label={t('App Text Size')} sub="Scale the working area for more comfortable reading">
        <SegmentedControl
          label={t('App Text Size')}
          options={FONT_SIZES}
          value={appearance.fontSize}
          onChange={(fontSize) => setAppearance({ fontSize })}
        />
      </SettingRow>
      <SettingRow label={t('Language')} sub={t('Choose the language used across the app')}>
        <Dropdown
          className={styles.language}
          aria-label={t('Language')}
          options={LANGUAGES.map((each) => ({ value: each.code, label: bothNames(each) }))}
          text={language.code === 'en' ? language.native : undefined}
          value={language.code}
          onChange={(code) => setAppearance({ language: code })}
        />
      </SettingRow>
    </Card>
  );
}
