/*
 * Adds a user to the roster or edits one, depending on whether `editing` is given. What is typed
 * lives in a draft, from which the username and the role to show are derived at each render.
 * Leaving the name, phone or username field checks it alone, and submitting checks the values
 * together before saveUser gets them. Messages are kept beside the draft and vanish as soon as
 * their field is typed in again.
 */
import { Field, Input } from '@fluentui/react-components';
import { PersonAddRegular, PersonEditRegular } from '@fluentui/react-icons';
import { FormDialog, Dropdown, RevealButton, goToNextField, useFreshForm, type DialogState } from '#kit';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import { FALLBACK_ROLE_ID, type Role } from '#shared/permissions/roles';
import { validatePhoneLocal } from '#shared/phoneNumbers/phoneNumbers';
import type { RosterUser } from '#shared/settings/settings';
import { heldRole } from './team';
import { saveUser } from './teamActions';
import {
  checkUser,
  nameFault,
  startUserDraft,
  usernameFault,
  usernameOf,
  userValuesOf,
  type UserDraft,
  type UserMessages,
} from './userForm';

interface UserFormProps extends DialogState {
  /**
   * Undefined when a new user is added.
   */
  editing: RosterUser | undefined;
  /**
   * The roles this device knows. The edited user's own role may be missing from them.
   */
  roles: readonly Role[];
  /** Trimmed and in lower case. */
  takenUsernames: readonly string[];
}

export function UserFormDialog({ editing, roles, takenUsernames: taken, ...frame }: UserFormProps) {
  // `savedAs` holds the username that was handed to saveUser. It is undefined as long as the name
  // is to follow from the draft.
  const [draft, change] = useFreshForm<UserDraft & { isPasswordShown: boolean; savedAs?: string }>(frame.open, () => ({
    ...startUserDraft(editing, roles),
    isPasswordShown: false,
  }));
  const [messages, say] = useFreshForm<UserMessages>(frame.open, () => ({}));
  // While typedUsername is null the name is a suggestion made from the full name: "Bilal Ahmed"
  // gives "bilal.ahmed" if nobody has that yet.
  const username = draft.savedAs ?? usernameOf(draft, taken);
  // A held role without permissions is one this device doesn't know. It goes first in the list, so
  // that saving another field doesn't take it from the user. With "role_17" stored and unknown,
  // the list starts with "Custom role", whose value is still "role_17".
  const held = editing && heldRole(editing.role, roles);
  const offered = held && !held.permissions ? [held, ...roles] : roles;
  // Whoever has a role that is deleted gets this one, also if the role was only chosen here.
  const role = offered.some(({ id }) => id === draft.role) ? draft.role : FALLBACK_ROLE_ID;

  // Clearing savedAs lets the username follow the draft again after a save that failed. The
  // field's message goes too, as it was about the old text; the next blur or submit judges the new
  // one.
  const type = (field: keyof UserMessages, typed: Partial<UserDraft>): void => {
    change({ ...typed, savedAs: undefined });
    say({ [field]: undefined });
  };
  // Resolves to false when a check fails, with nothing saved. If saveUser rejects, the error
  // passes on to the dialog.
  const submit = async (): Promise<boolean> => {
    // The role shown replaces draft.role here, or the id of a role deleted in the meantime would
    // be stored.
    const values = userValuesOf({ ...draft, role }, taken);
    // A password is required for a new user alone. For an existing one a blank field means that
    // the current password stays.
    const fault = checkUser(values, !editing, taken);
    if (fault) {
      say(fault);
      return false;
    }
    // Once stored, the name counts as taken, and the closing dialog would show the next suggestion.
    change({ savedAs: values.username });
    // savedAs has to be set before this call, because the roster can change while it is awaited.
    await saveUser(values, editing);
    return true;
  };

  // `entered` leaves out what isn't input: showing the password and noting the saved name are no
  // edits.
  return (
    <FormDialog
      {...frame}
      title={editing ? 'Edit User' : 'Add a User'}
      icon={editing ? <PersonEditRegular /> : <PersonAddRegular />}
      primaryLabel={editing ? 'Save Changes' : 'Add User'}
      maxWidth={480}
      entered={{ ...draft, isPasswordShown: undefined, savedAs: undefined }}
      onSubmit={submit}
    >
      <Field label="Full Name" required validationMessage={messages.name}>
        <Input
          placeholder="e.g. Bilal Ahmed"
          autoComplete="off"
          value={draft.name}
          onChange={(_, { value }) => {
            type('name', { name: value });
            // A suggested username changes along with the name, so its message no longer fits. For
            // a username typed by hand the message stays, since the name doesn't affect it.
            if (draft.typedUsername === null) say({ username: undefined });
          }}
          onBlur={() => say({ name: nameFault(draft.name) })}
        />
      </Field>
      <Field
        label="Phone Number"
        hint={messages.phone ? undefined : 'Select a country flag and enter a phone number'}
        // A number that looks odd is saved all the same.
        validationState={messages.phone ? 'warning' : 'none'}
        validationMessage={messages.phone || undefined}
      >
        <InternationalPhoneInput
          countryIso={draft.countryIso}
          dialCode={draft.dialCode}
          digits={draft.digits}
          onCountryChange={(countryIso, dialCode) => type('phone', { countryIso, dialCode })}
          onDigitsChange={(digits) => type('phone', { digits })}
          onBlur={() => say({ phone: validatePhoneLocal(draft.digits, draft.countryIso) })}
        />
      </Field>
      <Field
        label="Username"
        required
        hint={
          draft.typedUsername === null && !messages.username
            ? 'Suggested from the name above — feel free to change it'
            : undefined
        }
        validationMessage={messages.username}
      >
        <Input
          placeholder="e.g. bilal.ahmed"
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          value={username}
          onChange={(_, { value }) => type('username', { typedUsername: value })}
          onBlur={() => say({ username: usernameFault(username, taken) })}
        />
      </Field>
      <Field
        label="Password"
        required={!editing}
        hint={messages.password ? undefined : PASSWORD_TEXTS[editing ? 'edit' : 'add'].hint}
        validationMessage={messages.password}
      >
        <Input
          type={draft.isPasswordShown ? 'text' : 'password'}
          placeholder={PASSWORD_TEXTS[editing ? 'edit' : 'add'].placeholder}
          autoComplete="new-password"
          spellCheck={false}
          value={draft.password}
          onChange={(_, { value }) => type('password', { password: value })}
          onKeyDown={(event) => {
            // Elsewhere Enter passes lists by. Here it would save before anybody has chosen what the user may do.
            if (event.key !== 'Enter') return;
            // Without this the browser would submit the form on Enter.
            event.preventDefault();
            // Keeps key handlers further up from acting on the same Enter, after which the focus
            // moves on by one field.
            event.stopPropagation();
            goToNextField();
          }}
          contentAfter={
            <RevealButton
              label={draft.isPasswordShown ? 'Hide password' : 'Show password'}
              isShown={draft.isPasswordShown}
              onToggle={(isPasswordShown) => change({ isPasswordShown })}
            />
          }
        />
      </Field>
      <Field label="Role" hint={offered.find(({ id }) => id === role)?.description || undefined}>
        <Dropdown
          options={offered.map(({ id, name }) => ({ value: id, label: name }))}
          value={role}
          onChange={(chosen) => change({ role: chosen })}
        />
      </Field>
    </FormDialog>
  );
}

/**
 * May stand below the component, since it is read when the form renders, and by then the module
 * has been evaluated.
 */
const PASSWORD_TEXTS = {
  add: { placeholder: 'Min. 4 characters', hint: 'Used to sign this user in on any device' },
  edit: { placeholder: 'Leave blank to keep current password', hint: 'Leave blank to keep the current password' },
};
