/*
 * Edits the business details and saves them, with the draft itself held by the parent. Each field
 * reads its value from the draft and reports a change through onChange, so the parent has to pass
 * the changed draft back for the field to show it. The logo and signature take another path: their
 * buttons upload at once, without waiting for Save Profile. SaveRow checks the date, saves the
 * draft and shows for a moment that it worked.
 */
import { useEffect, useState } from 'react';
import {
  Badge,
  Button,
  Field,
  Input,
  Spinner,
  Text,
  Textarea,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { ArrowUploadRegular, CheckmarkRegular } from '@fluentui/react-icons';
import { DateField, dateProblem, focusFault, useAction, windowUpTo } from '#kit';
import { Dropdown } from '#kit/fields/Dropdown';
import { Columns, Panel, Row, Stack } from '#kit/page/cards';
import { LogoTile } from './LogoTile';
import {
  BOOKS_BEGIN,
  BUSINESS_CATEGORIES,
  BUSINESS_TYPES,
  DEFAULT_NAME,
  THEME_COLORS,
  type ProfileDraft,
} from './profile';
import { saveProfile, uploadPicture } from './saving';

/**
 * How long the "Saved" badge stays, in milliseconds.
 */
const SAVED_SHOWS_MS = 1800;

/**
 * Two styles depend on others here. The swatch has a transparent border as wide as the chosen
 * one's, so choosing a colour doesn't shift the row. The signature spans two grid rows, which
 * leaves the cell under the date free for the colours.
 */
const useStyles = makeStyles({
  logoButtons: { alignItems: 'flex-start', gap: tokens.spacingHorizontalSNudge },
  fields: { alignItems: 'start' },
  signature: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: 'center',
    gap: tokens.spacingHorizontalXS,
    minHeight: '96px',
    border: `${tokens.strokeWidthThin} dashed ${tokens.colorNeutralStrokeAccessible}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground3,
    font: 'inherit',
    cursor: 'pointer',
    ':hover': { backgroundColor: tokens.colorNeutralBackground1Hover },
  },
  // White in every theme, because dark ink couldn't be seen in dark mode.
  signaturePicture: { maxWidth: '100%', maxHeight: '64px', backgroundColor: 'white' },
  swatch: {
    display: 'grid',
    placeItems: 'center',
    width: '30px',
    height: '30px',
    padding: 0,
    border: '2px solid transparent',
    borderRadius: '50%',
    color: tokens.colorNeutralForegroundStaticInverted,
    fontSize: tokens.fontSizeBase400,
    cursor: 'pointer',
  },
  chosen: { border: `2px solid ${tokens.colorNeutralForeground1}` },
  // The colours stand under the date, which keeps the button in sight on a till's low screen.
  lastFields: {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    alignItems: 'start',
    gap: tokens.spacingHorizontalM,
    [windowUpTo(600)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  twoRows: { gridRow: 'span 2' },
  bottom: { justifyContent: 'flex-end' },
});

interface ProfileFormProps {
  draft: ProfileDraft;
  /**
   * Logo and signature come apart from the draft, because their uploads don't go through onChange.
   * Null shows the initials or the upload prompt instead.
   */
  logo: string | null;
  signature: string | null;
  /**
   * Gets only the fields that changed, so the parent must merge them into its draft and not
   * replace it.
   */
  onChange: (change: Partial<ProfileDraft>) => void;
}

export function ProfileForm({ draft, logo, signature, onChange }: ProfileFormProps) {
  const styles = useStyles();
  // Each upload has its own action, so one shows its spinner without marking the other as busy.
  const logoUpload = useAction();
  const signatureUpload = useAction();
  // Props for controls that hand over the bare value, which are the dropdowns and the swatches.
  // Spread into one, chosen('pincode') would give the draft's pincode and report { pincode: value
  // }.
  const chosen = (field: keyof ProfileDraft) => ({
    value: draft[field],
    onChange: (value: string) => onChange({ [field]: value }),
  });
  // The same for Fluent's text inputs, whose onChange passes the event first and the value inside
  // an object second.
  const typed = (field: keyof ProfileDraft) => ({
    value: draft[field],
    onChange: (_: unknown, { value }: { value: string }) => onChange({ [field]: value }),
  });

  // The logo tile takes the draft's name and colour, so without a logo it follows the typing
  // before anything is saved. The signature's Field uses a render function, because its child is a
  // plain button that must be given the id for the label to point to it.
  return (
    <Panel aria-label="Business details">
      <Row>
        <LogoTile logo={logo} name={draft.name} size={64} color={draft.themeColor} />
        <Stack className={styles.logoButtons}>
          <Text weight="semibold">Business Logo</Text>
          <Button
            icon={logoUpload.busy ? <Spinner size="tiny" aria-label="Working" /> : <ArrowUploadRegular />}
            disabledFocusable={logoUpload.busy}
            onClick={() => void logoUpload.run(() => uploadPicture('logo'))}
          >
            Upload Logo
          </Button>
        </Stack>
      </Row>
      <Field label="Business Name">
        <Input {...typed('name')} placeholder={DEFAULT_NAME} />
      </Field>
      <Field label="Address">
        <Textarea {...typed('address')} resize="vertical" placeholder="Shop 12, Main Boulevard, Lahore" />
      </Field>
      <Columns least={220} className={styles.fields}>
        <Field label="Phone">
          <Input {...typed('phone')} type="tel" />
        </Field>
        <Field label="Email">
          <Input {...typed('email')} type="email" />
        </Field>
      </Columns>
      <Columns least={200} className={styles.fields}>
        <Field label="Business Type">
          <Dropdown {...chosen('businessType')} options={BUSINESS_TYPES} placeholder="Select Business Type" />
        </Field>
        <Field label="Business Category">
          <Dropdown
            {...chosen('businessCategory')}
            options={BUSINESS_CATEGORIES}
            placeholder="Select Business Category"
          />
        </Field>
        <Field label="Pincode">
          <Input {...typed('pincode')} placeholder="Enter Pincode" />
        </Field>
      </Columns>
      <div className={styles.lastFields}>
        <DateField
          label={BOOKS_BEGIN}
          value={draft.booksBeginningDate}
          onType={(text) => onChange({ booksBeginningDate: text })}
        />
        <Field label="Signature" className={styles.twoRows}>
          {({ id }) => (
            <button
              id={id}
              type="button"
              className={styles.signature}
              onClick={() => void signatureUpload.run(() => uploadPicture('signature'))}
            >
              {signatureUpload.busy ? (
                <Spinner size="small" aria-label="Working" />
              ) : signature ? (
                <img src={signature} alt="Signature" className={styles.signaturePicture} />
              ) : (
                <>
                  <ArrowUploadRegular fontSize={22} />
                  Upload Signature
                </>
              )}
            </button>
          )}
        </Field>
        <Swatches {...chosen('themeColor')} />
      </div>
      <SaveRow draft={draft} />
    </Panel>
  );
}

/**
 * A row of colour buttons that act as a single choice. The chosen one is found by comparing colour
 * values, so a value that isn't in THEME_COLORS leaves every swatch unmarked. The name of the
 * colour serves as the label, since the button shows no text, and aria-pressed tells the choice
 * that the border and tick show by sight.
 */
function Swatches({ value, onChange }: { value: string; onChange: (color: string) => void }) {
  const styles = useStyles();
  return (
    <Field label="Theme Color">
      <Row wrap role="group" aria-label="Theme Color">
        {Object.entries(THEME_COLORS).map(([name, color]) => (
          <button
            key={name}
            type="button"
            aria-label={name}
            aria-pressed={color === value}
            className={mergeClasses(styles.swatch, color === value && styles.chosen)}
            style={{ backgroundColor: color }}
            onClick={() => onChange(color)}
          >
            {color === value && <CheckmarkRegular />}
          </button>
        ))}
      </Row>
    </Field>
  );
}

/**
 * Keeps the state of saving apart from the fields, so the badge coming and going renders only this
 * row again.
 */
function SaveRow({ draft }: { draft: ProfileDraft }) {
  const styles = useStyles();
  const { run } = useAction();
  const [isSaved, setSaved] = useState(false);
  // Starts the countdown when the badge appears. The cleanup stops the timer if the row goes away
  // first, or if a later save fails and hides the badge early.
  useEffect(() => {
    if (!isSaved) return undefined;
    const timer = setTimeout(() => setSaved(false), SAVED_SHOWS_MS);
    return () => clearTimeout(timer);
  }, [isSaved]);
  // A faulty date ends the save before anything is stored, and moves the focus to the fault. The
  // other fields aren't checked here.
  const save = async (): Promise<void> => {
    // The field says itself what is wrong with the date.
    if (dateProblem(BOOKS_BEGIN, draft.booksBeginningDate)) return focusFault(document);
    // The result of saveProfile decides on the badge, so a save that answers false shows none and
    // removes one still standing.
    setSaved(await saveProfile(draft));
  };
  return (
    <Row className={styles.bottom}>
      {isSaved && (
        <Badge appearance="tint" color="success" icon={<CheckmarkRegular />}>
          Saved
        </Badge>
      )}
      <Button appearance="primary" onClick={() => void run(save)}>
        Save Profile
      </Button>
    </Row>
  );
}
