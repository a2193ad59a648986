/*
 * Shows the settings categories and the screen of the chosen one, side by side or, on a phone, one
 * over the other. Clicks and navigation requests both go through one function, which asks the
 * leave guard before it switches to another category. One state object holds the category, whether
 * it covers the list, and the row to point at, and both layouts draw the same screen from it. The
 * guard's question has to be rendered in either layout, or a held-back switch could not be
 * answered.
 */
import { useRef, useState } from 'react';
import { Tab, TabList, makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { useNavIntent } from '#data/navigation/intent';
import { SETTINGS_CATS, labelForCategory, type SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { noteSeen } from '#data/onboarding/onboarding';
import { useSettingsReady } from '#data/settings/settingsStore';
import { EditGate } from '#forms/rights/EditGate';
import { CARD, LINE, MobileDetailOverlay, useResponsiveLayout } from '#kit';
import { ForwardRow } from '#kit/lists/ForwardRow';
import { useLeavePage } from '#services/updates/useLeavePage';
import { renderCategory } from './renderCategory';
import { PointedAt, usePointedRow, type FocusRequest } from './usePointedRow';

const useStyles = makeStyles({
  frame: {
    display: 'flex',
    boxSizing: 'border-box',
    height: '100%',
    overflow: 'hidden',
    ...CARD,
  },
  list: {
    flex: '0 0 248px',
    boxSizing: 'border-box',
    paddingBlock: tokens.spacingVerticalS,
    overflowY: 'auto',
    borderRight: LINE,
  },
  category: { paddingInline: tokens.spacingHorizontalM, borderRadius: 0 },
  chosen: {
    backgroundColor: tokens.colorSubtleBackgroundSelected,
    '& .fui-Tab__content': { color: tokens.colorBrandForeground1, fontWeight: tokens.fontWeightRegular },
    ':enabled:hover .fui-Tab__content': { color: tokens.colorBrandForeground1 },
    ':enabled:active .fui-Tab__content': { color: tokens.colorBrandForeground1 },
  },
  detail: { display: 'flex', flexDirection: 'column', flex: 1, minWidth: 0 },
  title: {
    margin: 0,
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalXL}`,
    borderBottom: LINE,
    ...typographyStyles.subtitle1,
  },
  body: { flex: 1, minHeight: 0, overflowY: 'auto', padding: tokens.spacingHorizontalXL },
  phoneList: {
    display: 'grid',
    margin: `calc(-1 * ${tokens.spacingHorizontalM})`,
    backgroundColor: tokens.colorNeutralBackground1,
  },
});

/** The list of categories with the chosen one beside it. On a phone, the chosen one covers the list. */
export function SettingsPage() {
  // The categories mount only when the settings are ready, so their screens never start without
  // them.
  return useSettingsReady() ? <Categories /> : null;
}

interface Shown {
  category: SettingsCategoryKey;
  /** Whether a phone shows the category instead of the list. */
  coversList: boolean;
  /**
   * Set when a navigation request opened the category; a plain click leaves it undefined, which
   * clears an earlier one.
   */
  focus?: FocusRequest;
}

function Categories() {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  // The first category is chosen from the start, but a phone begins with the list because nothing
  // covers it yet.
  const [{ category, coversList, focus }, setShown] = useState<Shown>({ category: 'general', coversList: false });
  // Attached to the scrolling body or to the phone overlay's content, whichever is drawn. It is
  // null while a phone shows only the list.
  const body = useRef<HTMLDivElement>(null);
  const { leave, question } = useLeavePage();

  // The change is wrapped in a function so that the guard can run it later, or not at all. Marking
  // the category as seen is part of it, so a switch that is called off marks nothing.
  const show = (key: SettingsCategoryKey, request?: FocusRequest): void => {
    const go = (): void => {
      setShown({ category: key, coversList: true, focus: request });
      noteSeen('settingsSeen', key);
    };
    // Choosing the current category replaces no screen, so there is nothing to ask. It still has
    // to run: on a phone it reopens the category after going back, and it takes over a new focus
    // request.
    if (key === category) go();
    else leave(go);
  };
  useNavIntent('setting', (intent) => show(intent.category, { label: intent.label }));
  usePointedRow(body, focus);

  const title = labelForCategory(category);
  // The gate wraps the whole category, so the single screens need no check of the edit right for
  // their controls.
  const screen = (
    <EditGate module="settings">
      <PointedAt value={focus}>{renderCategory(category)}</PointedAt>
    </EditGate>
  );
  // Going back also passes the guard. It keeps the category but uncovers the list and drops the
  // focus request.
  if (layout === 'phone') {
    return (
      <>
        <div className={styles.phoneList} data-tour="settings-list">
          {SETTINGS_CATS.map(({ key, label }) => (
            <ForwardRow key={key} label={label} onClick={() => show(key)} />
          ))}
        </div>
        {coversList && (
          <MobileDetailOverlay title={title} onBack={() => leave(() => setShown({ category, coversList: false }))}>
            <div ref={body}>{screen}</div>
          </MobileDetailOverlay>
        )}
        {question}
      </>
    );
  }
  // The key on the tab panel makes React build a new element for each category, so the scroll
  // position of the last one is not carried over.
  return (
    <div className={styles.frame}>
      <TabList
        vertical
        appearance="subtle"
        reserveSelectedTabSpace={false}
        className={styles.list}
        selectedValue={category}
        aria-label="Settings"
        data-tour="settings-list"
      >
        {SETTINGS_CATS.map(({ key, label }) => (
          // A click on the current tab counts too. It marks "General", which is shown first, as seen.
          <Tab
            key={key}
            value={key}
            className={mergeClasses(styles.category, key === category && styles.chosen)}
            onClick={() => show(key)}
          >
            {label}
          </Tab>
        ))}
      </TabList>
      <section className={styles.detail} data-tour="settings-detail">
        <h2 className={styles.title}>{title}</h2>
        <div key={category} ref={body} role="tabpanel" aria-label={title} className={styles.body}>
          {screen}
        </div>
      </section>
      {question}
    </div>
  );
}
