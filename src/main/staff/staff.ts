import { messageOf } from '#basics/errors';
import { SerialQueue } from '#basics/serialQueue';
import type { BridgeServer } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import type { ErpExecutor } from '#shared/db/executor';
import type { SyncEngine } from '#shared/sync/engine';
import type { CustomRoleMirror, SharedUserMirror, SharedUserRosterEntry } from '#shared/sync/status';
import type { ErpService } from '../erp/erpService';
import type { Log } from '../log';
import {
  forgetUntold,
  removeLocalCustomRole,
  removeLocalSharedUser,
  upsertLocalCustomRole,
  upsertLocalSharedUser,
} from './staffRows';
import { keepStaffPassword, keptStaffPasswords } from './passwords';

interface StaffOptions {
  erp: Pick<ErpService, 'executor' | 'inTurn' | 'onReset'>;
  engine: Pick<SyncEngine, 'onSyncStatusChanged' | 'recount'>;
  secrets: Secrets;
  log: Pick<Log, 'warn'>;
}

export type Staff = ReturnType<typeof openStaff>;

/** The shop's staff and its own roles, as the next sync will send them. */
export function openStaff({ erp, engine, secrets, log }: StaffOptions) {
  // Between a password and the row that names it, the clean-up would take it for one that no row needs.
  const queue = new SerialQueue();
  const warn = (what: string) => (error: unknown) => log.warn(`sync: ${what}: ${messageOf(error)}`);

  const eraseSpentPasswords = async (): Promise<void> => {
    const kept = await keptStaffPasswords(secrets);
    if (kept.length === 0) return;
    const rows = await erp.inTurn(() =>
      erp.executor.query<{ password: string | null }>('SELECT password FROM shared_users'),
    );
    for (const name of kept) if (!rows.some(({ password }) => password === name)) await secrets.delete(name);
  };
  const tidy = (): void => void queue.run(eraseSpentPasswords).catch(warn('a staff password could not be erased'));
  engine.onSyncStatusChanged(({ running }) => running || tidy());
  // The reset doesn't wait for this, because the clean-up itself waits in the books' queue until the reset is over.
  erp.onReset(async () => tidy());

  const store = <T>(write: (exec: ErpExecutor) => Promise<T>) => erp.inTurn(() => write(erp.executor));
  const change = async <T>(work: () => Promise<T>): Promise<T> => {
    const done = await queue.run(work).finally(tidy);
    await engine.recount().catch(warn('what is pending could not be counted'));
    return done;
  };

  return {
    saveUser: (user: SharedUserMirror) =>
      change(async () => {
        const password = user.password && (await keepStaffPassword(secrets, user.password));
        await store((exec) => upsertLocalSharedUser(exec, { ...user, password }));
      }),
    removeUser: (localId: string) => change(() => store((exec) => removeLocalSharedUser(exec, localId))),
    /** Of a role that was edited as it `was`, only what changed is stored. Answers the role as it is now. */
    saveRole: (role: CustomRoleMirror, was?: CustomRoleMirror) =>
      change(() => store((exec) => upsertLocalCustomRole(exec, role, was))),
    removeRole: (localId: string) => change(() => store((exec) => removeLocalCustomRole(exec, localId))),
    forgetUntold: () => change(() => store(forgetUntold)),
    /** Resolves when all that was begun has ended. It never fails. */
    settled: () => queue.allEnded(),
  };
}

export function registerSharedUsersIpc(
  bridge: BridgeServer,
  staff: Staff,
  list: () => Promise<SharedUserRosterEntry[]>,
): void {
  bridge.register('sharedUsers', {
    list,
    upsert: (_caller, user) => staff.saveUser(user),
    remove: (_caller, localId) => staff.removeUser(localId),
  });
}

export function registerCustomRolesIpc(bridge: BridgeServer, staff: Staff): void {
  bridge.register('customRoles', {
    upsert: (_caller, role, was) => staff.saveRole(role, was),
    remove: (_caller, localId) => staff.removeRole(localId),
  });
}
