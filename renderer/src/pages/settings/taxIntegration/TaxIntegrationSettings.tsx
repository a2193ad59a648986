/*
 * Edits the tax integration settings as a draft beside the stored ones. Each field hands a patch
 * to change, which lays it over the config on display and keeps the result together with the
 * stored settings it was based on. Each render works the shown config out anew from the store and
 * that draft. Saving checks the config first, then clears the draft and writes, and brings a draft
 * back if the write fails.
 */
import { useState } from 'react';
import { Field, makeStyles, tokens } from '@fluentui/react-components';
import { isAlike } from '#basics/isAlike';
import { saveSettings, useSettings } from '#data/settings/settingsStore';
import { Dropdown, ReasonButton, notify, refusesFigure, showFaults, notifyFailure } from '#kit';
import { Caption } from '#kit/page/cards';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import { TAX_AUTHORITIES, type TaxIntegrationConfig } from '#shared/settings/settings';
import { Card, CardStack } from '../parts/layout';
import { AuthorityFields } from './AuthorityFields';
import { laidOver, type Edit } from './edits';
import { TYPE_REQUIRED, refusalOf } from './refusal';

/**
 * With "as const" the values keep their literal types, so a picked one fits the status of the
 * config. Only 'active' makes refusalOf ask for an authority and its POSID.
 */
const TAX_STATUS_OPTIONS = [
  { value: 'active', label: 'Active' },
  { value: 'not_active', label: 'Not Active' },
] as const;

const useStyles = makeStyles({
  fields: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(min(280px, 100%), 1fr))',
    alignItems: 'start',
    gap: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalXL}`,
    paddingBlock: `${tokens.spacingVerticalXS} ${tokens.spacingVerticalL}`,
    '& > .fui-Switch': { alignSelf: 'end' },
  },
  save: { alignSelf: 'flex-start', marginBlock: `${tokens.spacingVerticalM} ${tokens.spacingVerticalXS}` },
});

/** Edits a copy that is stored only on "Save", so that no sale is reported with half-typed credentials. */
export function TaxIntegrationSettings() {
  const styles = useStyles();
  const stored = useSettings().taxIntegration;
  const [edit, setEdit] = useState<Edit>();
  /** Whether it was tried to save the settings without an authority. The other fields tell their faults at once. */
  const [isTypeMissed, setTypeMissed] = useState(false);
  // Worked out on each render rather than copied into state, so a value that another window stores
  // shows up here in the fields that weren't edited.
  const config = edit ? laidOver(stored, edit) : stored;
  useUnsavedPage(edit !== undefined);
  const change = (patch: Partial<TaxIntegrationConfig>): void => {
    // Builds on config and not on stored, or the earlier edits would be lost. The spread is
    // shallow, so a patch for posIds or an authority has to bring the whole nested object. As
    // config already contains the newest stored values, the base of the edit can move on to them.
    const changed = { ...config, ...patch };
    // What is typed and taken back is no edit.
    setEdit(isAlike(changed, stored) ? undefined : { of: stored, config: changed });
  };

  const save = async (): Promise<void> => {
    if (refusesFigure(document)) return;
    // Returns before the edit is cleared, so a refused save keeps what was typed. The flag is set
    // for any refusal, but the type field shows its message only while the refusal is
    // TYPE_REQUIRED. A missing POSID leaves that field silent.
    if (refusalOf(config)) return showFaults(() => setTypeMissed(true));
    setTypeMissed(false);
    // Cleared before the write and not after it, because clearing afterwards would also throw away
    // what is typed while the write runs. The config of this render still holds what is to be
    // stored.
    setEdit(undefined);
    try {
      await saveSettings({ taxIntegration: config });
      notify('Tax Integration settings saved');
    } catch (error) {
      // Keeps the edit and with it the "Save" button, so that the user can try again.
      setEdit((later) => ({ of: stored, config: later?.config ?? config }));
      notifyFailure(error, { title: 'Could not save the settings' });
    }
  };

  // An empty string while no authority is chosen, which leaves out the authority's fields below.
  // It is also their key, so React mounts new fields when the authority changes and no local state
  // passes from one to the next.
  const type = config.integrationType;
  return (
    <CardStack>
      <Card>
        <div className={styles.fields}>
          <Field label="Tax Status" required>
            <Dropdown options={TAX_STATUS_OPTIONS} value={config.status} onChange={(status) => change({ status })} />
          </Field>
          <Field
            label="Integration Type"
            validationMessage={isTypeMissed && refusalOf(config) === TYPE_REQUIRED ? TYPE_REQUIRED : undefined}
          >
            <Dropdown
              placeholder="Select Integration"
              options={TAX_AUTHORITIES}
              value={type}
              onChange={(integrationType) => change({ integrationType })}
            />
          </Field>
          {type && <AuthorityFields key={type} type={type} config={config} change={change} />}
        </div>
        <Caption>
          Each integration type keeps a separate POSID so switching authorities does not overwrite the others.
        </Caption>
        <ReasonButton
          appearance="primary"
          className={styles.save}
          whyNot={!edit && 'Nothing has been changed yet.'}
          onClick={() => void save()}
        >
          Save
        </ReasonButton>
      </Card>
    </CardStack>
  );
}
