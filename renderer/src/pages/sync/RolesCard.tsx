/*
 * Lists the roles and opens the dialogs that view, add, copy, edit or delete them. Two targets
 * hold what the dialogs are about: `form` the role to show, `deletion` the role with its question.
 * The row's buttons only set a target; saving and deleting happen once a dialog is submitted or
 * confirmed.
 */
import { Badge } from '@fluentui/react-components';
import {
  AddRegular,
  CopyRegular,
  DeleteRegular,
  EditRegular,
  EyeRegular,
  KeyMultipleRegular,
  LockClosedRegular,
  ShieldRegular,
} from '@fluentui/react-icons';
import { ConfirmDialog, ReasonButton, useTarget } from '#kit';
import type { Role } from '#shared/permissions/roles';
import type { RosterUser } from '#shared/settings/settings';
import { IconTile } from '#kit/page/cards';
import { CardList, CardRow, SectionCard } from './cards';
import { RoleFormDialog } from './RoleFormDialog';
import { deleteRoleMessage, duplicateRole, usersWithRole } from './team';
import { deleteRole } from './teamActions';

interface RolesCardProps {
  users: readonly RosterUser[];
  roles: readonly Role[];
  /** Why nothing can be changed here now. */
  whyNot: string | undefined;
}

export function RolesCard({ users, roles, whyNot }: RolesCardProps) {
  // Shown without a target it means a new role, as the 'Add Role' button does.
  const form = useTarget<Role>();
  // The question is stored with the role, so its text is settled when the dialog is asked for.
  const deletion = useTarget<{ role: Role; message: string }>();
  // Counts the users who hold the role, so that the question can depend on that number.
  const askToDelete = (role: Role): void =>
    deletion.show({ role, message: deleteRoleMessage(role, usersWithRole(users, role.id).length) });

  // Neither button changes the role itself, which has no edit or delete here.
  const builtInButtons = (role: Role) => [
    { label: 'View role', tooltip: 'View permissions', icon: <EyeRegular />, onClick: () => form.show(role) },
    {
      label: 'Duplicate role',
      tooltip: 'Duplicate as a custom role',
      icon: <CopyRegular />,
      // The copy goes into the form as a starting point and is saved from there.
      onClick: () => form.show(duplicateRole(role)),
    },
  ];
  const customButtons = (role: Role) => [
    { label: 'Edit role', tooltip: 'Edit permissions', icon: <EditRegular />, onClick: () => form.show(role) },
    { label: 'Delete role', icon: <DeleteRegular />, danger: true, onClick: () => askToDelete(role) },
  ];

  return (
    <SectionCard
      icon={<KeyMultipleRegular />}
      title="Roles & Permissions"
      text="Control exactly what each shared user can view, add, edit, or delete."
      control={
        <ReasonButton icon={<AddRegular />} whyNot={whyNot} onClick={() => form.show()}>
          Add Role
        </ReasonButton>
      }
    >
      <CardList>
        {roles.map((role) => (
          <CardRow
            key={role.id}
            picture={<IconTile color="brand" icon={<ShieldRegular />} />}
            name={role.name}
            caption={role.description || (role.builtIn ? 'Built-in role' : 'Custom role')}
            badge={role.builtIn ? BUILT_IN : CUSTOM}
            buttons={role.builtIn ? builtInButtons(role) : customButtons(role)}
            whyNot={whyNot}
          />
        ))}
      </CardList>

      <RoleFormDialog {...form.dialog} editing={form.target} roles={roles} />
      <ConfirmDialog
        {...deletion.dialog}
        icon="trash"
        title="Delete this role?"
        message={deletion.target?.message}
        onConfirm={() => deletion.target && deleteRole(deletion.target.role)}
      />
    </SectionCard>
  );
}

/**
 * Both badges stand below the component but are read only when it renders, after the module has
 * been evaluated.
 */
const BUILT_IN = (
  <Badge appearance="tint" color="informative" icon={<LockClosedRegular />}>
    Built-in
  </Badge>
);
const CUSTOM = (
  <Badge appearance="tint" color="brand">
    Custom
  </Badge>
);
