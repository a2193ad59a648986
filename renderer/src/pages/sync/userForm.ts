/*
 * Turns a roster user into the text of a form, turns that text back into values to store, and
 * checks those values. A draft holds what the boxes show, and userValuesOf trims and joins it to
 * the values that checkUser looks at. Nothing here stores anything or keeps state. The usernames
 * in use come in as `taken` and are compared in their folded form.
 */
import { FALLBACK_ROLE_ID, type Role } from '#shared/permissions/roles';
import { formatStoredPhone, parseStoredPhone, type ParsedPhone } from '#shared/phoneNumbers/phoneNumbers';
import type { RosterUser } from '#shared/settings/settings';
import { folded, heldRole } from './team';

export interface UserDraft extends ParsedPhone {
  name: string;
  role: string;
  /** Null until the user types in its box: one is suggested meanwhile. */
  typedUsername: string | null;
  password: string;
}

export interface UserValues {
  name: string;
  phone: string;
  role: string;
  username: string;
  /** As typed. Empty keeps the one that the user has. */
  password: string;
}

export type UserMessages = Partial<Record<'name' | 'phone' | 'username' | 'password', string>>;

const SHORTEST_PASSWORD = 4;

/**
 * A new user starts with null, so the username follows the name. A stored user without a username
 * starts with an empty text instead: nothing is suggested, and the check asks for one.
 */
export const startUserDraft = (editing: RosterUser | undefined, roles: readonly Role[]): UserDraft => ({
  ...parseStoredPhone(editing?.phone),
  name: editing?.name ?? '',
  role: editing ? heldRole(editing.role, roles).id : FALLBACK_ROLE_ID,
  typedUsername: editing ? (editing.username ?? '') : null,
  password: '',
});

/**
 * Name and username are trimmed, the password is not.
 */
export const userValuesOf = (draft: UserDraft, taken: readonly string[]): UserValues => ({
  name: draft.name.trim(),
  phone: formatStoredPhone(draft.dialCode, draft.digits),
  role: draft.role,
  username: usernameOf(draft, taken).trim(),
  password: draft.password,
});

export const usernameOf = ({ typedUsername, name }: UserDraft, taken: readonly string[]): string =>
  typedUsername ?? suggestUsername(name, taken);

/** The first thing that keeps a user from being saved, under its field. */
export function checkUser(values: UserValues, isNew: boolean, taken: readonly string[]): UserMessages | undefined {
  const faults = {
    name: nameFault(values.name),
    username: usernameFault(values.username, taken),
    password: passwordFault(values.password, isNew),
  };
  // The entries keep the order in which the faults are written above, so a missing name is told
  // before a bad username, and that before the password.
  const first = Object.entries(faults).find(([, fault]) => fault);
  return first && Object.fromEntries([first]);
}

export const nameFault = (name: string): string | undefined => (name.trim() ? undefined : 'Full name is required');

/**
 * `taken` has to be folded already, since only the typed name is folded here.
 */
export function usernameFault(username: string, taken: readonly string[]): string | undefined {
  if (folded(username) === '') return 'Username is required';
  return taken.includes(folded(username)) ? 'This username is already taken' : undefined;
}

function passwordFault(password: string, isNew: boolean): string | undefined {
  if (password === '') return isNew ? 'Password is required' : undefined;
  return password.length < SHORTEST_PASSWORD ? `Minimum ${SHORTEST_PASSWORD} characters` : undefined;
}

/**
 * Counts up from 2 until a name is free: with `ali` and `ali2` taken, `ali` becomes `ali3`. A name
 * that leaves no letter or digit of a to z or 0 to 9 starts from `user`.
 */
export function suggestUsername(name: string, taken: readonly string[]): string {
  if (name.trim() === '') return '';
  const base = slugifyName(name) || 'user';
  const used = new Set(taken.map(folded));
  let suggestion = base;
  for (let number = 2; used.has(suggestion); number++) suggestion = `${base}${number}`;
  return suggestion;
}

/**
 * A run of other characters becomes a single dot, so one dot at either end is the most there is to
 * cut: `ali & sons` gives `ali.sons`.
 */
const slugifyName = (text: string): string =>
  folded(text)
    .replace(/[^a-z0-9]+/g, '.')
    .replace(/^\.|\.$/g, '');
