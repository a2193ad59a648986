/*
 * Lists the shop's users with a search box and opens the dialogs to add, edit or remove one. Each
 * of the two dialogs has its own target: a row's button sets it, and the dialog reads from it whom
 * it is about. The card changes no user itself but leaves that to the form and to removeUser, and
 * shows the result when new `users` come in. `whyNot` blocks the buttons that open the dialogs,
 * while searching stays possible.
 */
import { useState } from 'react';
import { DeleteRegular, EditRegular, PeopleRegular, PersonAddRegular, SearchRegular } from '@fluentui/react-icons';
import { ConfirmDialog, EmptyState, NoticeBar, PersonAvatar, ReasonButton, SearchBox, useTarget } from '#kit';
import type { SessionUser } from '#services/account';
import type { Role } from '#shared/permissions/roles';
import type { RosterUser } from '#shared/settings/settings';
import { CardList, CardRow, NameBadge, SectionCard } from './cards';
import { heldRole, searchUsers, takenUsernames } from './team';
import { removeUser } from './teamActions';
import { UserFormDialog } from './UserFormDialog';

interface UsersCardProps {
  users: readonly RosterUser[];
  roles: readonly Role[];
  /** The account, when it is the owner who is signed in. */
  owner: SessionUser | null;
  /** Why nothing can be changed here now. */
  whyNot: string | undefined;
  /**
   * SyncShare sets it when sync is on and somebody other than the owner is looking. With sync off,
   * the buttons give that as the reason instead.
   */
  tellsOwnerOnly: boolean;
}

export function UsersCard({ users, roles, owner, whyNot, tellsOwnerOnly }: UsersCardProps) {
  const [search, setSearch] = useState('');
  // Shown without a user, by "Add User", it has no target, and the form then starts a new one.
  const form = useTarget<RosterUser>();
  const removal = useTarget<RosterUser>();
  // An empty search matches everybody. Only the rows are filtered: takenUsernames gets the full
  // list, or a name hidden by the search would pass as free.
  const shown = searchUsers(users, search);
  // Not used for the owner's row, which gets an empty list, so the owner can be neither edited nor
  // removed here.
  const buttonsOf = (user: RosterUser) => [
    { label: 'Edit user', icon: <EditRegular />, onClick: () => form.show(user) },
    { label: 'Remove user', icon: <DeleteRegular />, danger: true, onClick: () => removal.show(user) },
  ];
  // The owner's row has no username of its own, so its colour is taken from the account. When
  // staff are signed in, `owner` is null and no id for the colour is passed.
  return (
    <SectionCard
      icon={<PeopleRegular />}
      title="Shared Users"
      control={
        <ReasonButton appearance="primary" icon={<PersonAddRegular />} whyNot={whyNot} onClick={() => form.show()}>
          Add User
        </ReasonButton>
      }
    >
      {tellsOwnerOnly && <NoticeBar>Only the account owner can add, edit, or remove shared users.</NoticeBar>}
      <SearchBox label="Search users" value={search} onType={setSearch} />
      <CardList>
        {shown.map((user) => (
          <CardRow
            key={user.id}
            picture={
              <PersonAvatar
                name={user.name}
                color="colorful"
                // Gives the same colour as in the top bar.
                idForColor={(user.isOwner ? owner?.username : user.username) || undefined}
                size={36}
                aria-hidden
              />
            }
            name={user.name}
            // Who forgot a name to sign in with finds it here.
            caption={[user.username, user.phone].filter(Boolean).join(' · ')}
            badge={<NameBadge name={heldRole(user.role, roles).name} color={user.isOwner ? 'brand' : 'informative'} />}
            buttons={user.isOwner ? [] : buttonsOf(user)}
            whyNot={whyNot}
          />
        ))}
      </CardList>
      {shown.length === 0 && <EmptyState text={`No users match "${search}"`} icon={<SearchRegular />} />}

      <UserFormDialog
        {...form.dialog}
        editing={form.target}
        roles={roles}
        takenUsernames={takenUsernames(users, form.target, owner)}
      />
      <ConfirmDialog
        {...removal.dialog}
        icon="trash"
        title="Remove this user?"
        message={`${removal.target?.name || 'This user'} will lose access to your business data.`}
        confirmLabel="Remove"
        onConfirm={() => removal.target && removeUser(removal.target.id)}
      />
    </SectionCard>
  );
}
