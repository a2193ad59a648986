/*
 * Edits the shop's profile beside a live preview of its card. One draft feeds the form, the
 * preview and the check for unsaved changes, and the form's edits come back through `change`. The
 * draft starts from the stored settings, with gaps filled from the account, and takes in later
 * changes to those settings without losing what was typed.
 */
import { useState } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useSettings, useSettingsReady } from '#data/settings/settingsStore';
import { useResponsiveLayout } from '#kit';
import { getSession } from '#services/account';
import { useStoredImage } from '#services/files';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import type { SettingsVals } from '#shared/settings/settings';
import { CARDS_PAGE, Stack } from '#kit/page/cards';
import { CardPreview } from './CardPreview';
import { GoogleBusinessProfileCard } from './GoogleBusinessProfileCard';
import { contactOf, draftOf, isUnsaved, updateUntouched, type ProfileDraft } from './profile';
import { ProfileForm } from './ProfileForm';

const useStyles = makeStyles({
  page: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignItems: 'start', gap: tokens.spacingHorizontalM },
  twoColumns: { gridTemplateColumns: 'minmax(0, 1fr) 380px', ...CARDS_PAGE },
  inView: { position: 'sticky', top: 0 },
});

/** The shop's name, address and pictures, as its documents and its business card show them. */
export function ProfileManager() {
  return useSettingsReady() ? <Editor /> : null;
}

function Editor() {
  const styles = useStyles();
  const isWide = useResponsiveLayout().layout === 'desktop';
  const { vals } = useSettings();
  const [draft, change] = useDraft(vals);
  const logo = useStoredImage(vals.companyLogo);
  const signature = useStoredImage(vals.companySignature);
  return (
    <div data-tour="grow-content" className={mergeClasses(styles.page, isWide && styles.twoColumns)}>
      <Stack>
        <GoogleBusinessProfileCard businessName={draft.name} />
        <ProfileForm draft={draft} logo={logo} signature={signature} onChange={change} />
      </Stack>
      <div className={isWide ? styles.inView : undefined}>
        <CardPreview card={{ ...draft, color: draft.themeColor, logo }} />
      </div>
    </div>
  );
}

function useDraft(vals: SettingsVals): [ProfileDraft, (change: Partial<ProfileDraft>) => void] {
  // Without the account's details, which only fill in what isn't stored.
  const stored = JSON.stringify(draftOf(vals, contactOf(vals, null)));
  // `seed` is what the fields were last filled in with. A field counts as edited when the draft
  // differs from it.
  const [state, setState] = useState(() => {
    const seed = filledIn(vals);
    return { stored, seed, draft: seed };
  });
  // Runs during render, so React renders again with the new state before it draws the children.
  // Storing the new `stored` ends the loop. If the stored name changes while only the phone was
  // edited, the name is replaced and the typed phone stays.
  if (state.stored !== stored) {
    const seed = filledIn(vals);
    setState({ stored, seed, draft: updateUntouched(state.draft, state.seed, seed) });
  }
  useUnsavedPage(isUnsaved(state.draft, vals, state.seed));
  // Merging into `now` keeps two changes made in one event from overwriting each other.
  return [state.draft, (change) => setState((now) => ({ ...now, draft: { ...now.draft, ...change } }))];
}

const filledIn = (vals: SettingsVals): ProfileDraft => draftOf(vals, contactOf(vals, getSession()?.biller));
