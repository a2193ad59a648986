/*
 * Shows one role in a dialog, with its name, description and a table of rights, to add it, edit it
 * or, for a built-in one, just read it. The form state holds the values and the fault of the name.
 * `RightsTable` keeps no state of its own: it gets the grid and hands a changed one back through
 * `onChange`. On submit the name is checked against the other roles before `saveRole` is called,
 * and the answer tells the dialog whether the role was saved.
 */
import { Button, Checkbox, Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { ShieldRegular } from '@fluentui/react-icons';
import { FormDialog, LINE, useFreshForm, windowUpTo, Tip, type DialogState } from '#kit';
import {
  PERMISSION_ACTIONS,
  PERMISSION_MODULES,
  can,
  emptyGrid,
  type PermissionGrid,
} from '#shared/permissions/permissions';
import type { Role } from '#shared/permissions/roles';
import { ACTION_LABELS, roleNameFault, toggleCell, toggleColumn } from './roleForm';
import { takenRoleNames } from './team';
import { saveRole } from './teamActions';

interface RoleFormProps extends DialogState {
  /** A built-in one is only shown. */
  editing: Role | undefined;
  /**
   * The roles whose names may already be taken.
   */
  roles: readonly Role[];
}

const BUILT_IN_NOTE =
  "Built-in roles can't be edited — use Duplicate on the Roles & Permissions list to create an editable copy with these permissions as a starting point.";

/**
 * With four rights at 14% each, the cells take 56% of the table and leave 44% for the module
 * names. Both grids of columns narrow at the same width of 600.
 */
const useStyles = makeStyles({
  fields: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 2fr) minmax(0, 3fr)',
    gap: tokens.spacingHorizontalM,
    alignItems: 'start',
    [windowUpTo(600)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  frame: {
    flexShrink: 0,
    overflowX: 'auto',
    border: LINE,
    borderRadius: tokens.borderRadiusMedium,
  },
  table: {
    width: '100%',
    borderCollapse: 'collapse',
    '& thead': { backgroundColor: tokens.colorNeutralBackground3 },
    '& tbody tr': { borderTop: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke3}` },
    '& thead th:not(:first-child)': { textAlign: 'center' },
    // A built-in role is opened to be read.
    '& input:disabled + .fui-Checkbox__indicator': { color: tokens.colorNeutralForeground1 },
    '& tbody th': { fontWeight: tokens.fontWeightRegular },
    '& th:first-child': { paddingInline: tokens.spacingHorizontalM, textAlign: 'start' },
    '& td': { width: '14%', padding: 0, textAlign: 'center', color: tokens.colorNeutralForeground4 },
  },
  columnTitle: {
    minWidth: 0,
    paddingInline: tokens.spacingHorizontalS,
    ':disabled': { color: 'inherit' },
    // All four rights are in sight on a phone.
    [windowUpTo(600)]: { paddingInline: tokens.spacingHorizontalXXS, fontSize: tokens.fontSizeBase200 },
  },
});

/**
 * What remains of the props after `editing` and `roles` is the dialog's own state and goes on to
 * `FormDialog` unchanged.
 */
export function RoleFormDialog({ editing, roles, ...frame }: RoleFormProps) {
  const styles = useStyles();
  // The fault lives beside the values, so typing a name replaces the text and clears the sentence
  // in one change. Without a role the form starts with empty texts and an empty grid.
  const [{ name, description, permissions, fault }, change] = useFreshForm(frame.open, () => ({
    name: editing?.name ?? '',
    description: editing?.description ?? '',
    permissions: editing?.permissions ?? emptyGrid(),
    fault: '',
  }));
  // Compared with true, so a new role, where `editing` is undefined, can be filled in.
  const readOnly = editing?.builtIn === true;

  // Answers true once the role is saved and false when the name has a fault. A failure of
  // `saveRole` is not caught here and rejects the promise.
  const submit = async (): Promise<boolean> => {
    // `editing` goes along so that the role being edited can be told from the others when the
    // taken names are gathered.
    const found = roleNameFault(name, takenRoleNames(roles, editing));
    // An empty id stands for a role that doesn't exist yet, and the button reads 'Create Role' by
    // the same test. Spaces around the texts are dropped: ' Cashier ' is saved as 'Cashier'.
    const values = { id: editing?.id ?? '', name: name.trim(), description: description.trim(), permissions };
    // A fault is shown at the name box and nothing is sent, so the entries stay as they are.
    if (found) change({ fault: found });
    else await saveRole(values, editing);
    return !found;
  };

  return (
    <FormDialog
      {...frame}
      title={titleOf(editing)}
      icon={<ShieldRegular />}
      note={readOnly && BUILT_IN_NOTE}
      readOnly={readOnly}
      primaryLabel={editing?.id ? 'Save Changes' : 'Create Role'}
      maxWidth={640}
      entered={[name, description, rightsIn(permissions)]}
      onSubmit={submit}
    >
      <div className={styles.fields}>
        <Field label="Role Name" required={!readOnly} validationMessage={fault || undefined}>
          <Input
            placeholder="e.g. Delivery Person"
            disabled={readOnly}
            value={name}
            onChange={(_, { value }) => change({ name: value, fault: '' })}
          />
        </Field>
        <Field label="Description (optional)">
          <Input
            placeholder="What this role is for"
            disabled={readOnly}
            value={description}
            onChange={(_, { value }) => change({ description: value })}
          />
        </Field>
      </div>
      <RightsTable grid={permissions} disabled={readOnly} onChange={(grid) => change({ permissions: grid })} />
    </FormDialog>
  );
}

/** The rights of a role, whichever of them was ticked first. */
const rightsIn = (grid: PermissionGrid): boolean[] =>
  PERMISSION_MODULES.flatMap(({ key }) => PERMISSION_ACTIONS.map((action) => can(grid, key, action)));

/**
 * No role means adding one. A built-in role shows its own name, as in 'Manager (Built-in)', since
 * it is opened for reading.
 */
function titleOf(role: Role | undefined): string {
  if (!role) return 'Add a Role';
  return role.builtIn ? `${role.name} (Built-in)` : 'Edit Role';
}

interface RightsTableProps {
  grid: PermissionGrid;
  disabled: boolean;
  /**
   * Gets the whole new grid, not the single right that changed, and the dialog puts it in place of
   * the old one.
   */
  onChange: (grid: PermissionGrid) => void;
}

/**
 * Modules are the rows and actions the columns. Every row runs through the same list of actions to
 * keep the columns aligned, and an action that a module doesn't have shows a dash instead of a
 * box. Ticks are read through `can`, the same function `rightsIn` uses, so the table and the
 * dialog's `entered` values agree. `disabled` locks the column titles as well as the boxes.
 */
function RightsTable({ grid, disabled, onChange }: RightsTableProps) {
  const styles = useStyles();
  return (
    <div className={styles.frame}>
      <table className={styles.table}>
        <thead>
          <tr>
            <th scope="col">Module</th>
            {PERMISSION_ACTIONS.map((action) => (
              <th key={action} scope="col">
                <Tip content={`Toggle ${ACTION_LABELS[action]} for every module`} relationship="description">
                  <Button
                    className={styles.columnTitle}
                    appearance="subtle"
                    disabled={disabled}
                    onClick={() => onChange(toggleColumn(grid, action))}
                  >
                    {ACTION_LABELS[action]}
                  </Button>
                </Tip>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {PERMISSION_MODULES.map(({ key, label, actions }) => (
            <tr key={key}>
              <th scope="row">{label}</th>
              {PERMISSION_ACTIONS.map((action) => (
                <td key={action}>
                  {actions.includes(action) ? (
                    <Checkbox
                      aria-label={`${ACTION_LABELS[action]} ${label}`}
                      disabled={disabled}
                      checked={can(grid, key, action)}
                      onChange={() => onChange(toggleCell(grid, key, action))}
                    />
                  ) : (
                    '—'
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
