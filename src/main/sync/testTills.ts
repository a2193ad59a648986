// Several real tills, each on a database in memory, with one real local service between them.
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { startCloud, type Cloud } from '#cloud/server';
import type { Secrets } from '#platform/secrets';
import type { LaterChanges } from '#shared/backup/backups';
import type { ErpExecutor } from '#shared/db/executor';
import { hydrateAll } from '#shared/erp/read/testSnapshot';
import type { BusinessData } from '#shared/erp/snapshot';
import { applyWrite } from '#shared/erp/write/applyWrite';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject, mergeIn } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import { followClock } from '#shared/sync/books/counts';
import { cloudBooksIn } from '#shared/sync/cloudBooks';
import { apiFetch } from '#shared/sync/client';
import type { SyncSession, SyncStatus } from '#shared/sync/status';
import { SYNC_STEPS } from '#shared/sync/steps';
import { TILL_KEY_PATH } from '#shared/sync/tillKey';
import { settleLaterChanges } from '../backup/laterChanges';
import { carryCountersOver } from '../backup/replaceShop';
import { openConnection } from '../db/connection';
import { openTestDatabase } from '../db/testDatabase';
import { ErpService } from '../erp/erpService';
import { readStaffPassword } from '../staff/passwords';
import { openStaff, type Staff } from '../staff/staff';
import { openSync, type Sync } from './sync';
import { byClock, byRightClock, setDatabaseClock } from './testClock';

export interface TestService {
  cloud: Cloud;
  /** Puts a copy of the service's file in its place, while the service is off. These tills find it again. */
  putBack(copy: Buffer, tills: readonly TestTill[]): Promise<void>;
  close(): Promise<void>;
  /** Registers one more shop, and answers its owner's session. */
  openShop(email?: string): Promise<SyncSession>;
  /** The session of an owner, who registers if the service doesn't know them. */
  signIn(email: string): Promise<SyncSession>;
}

export async function startTestService(): Promise<TestService> {
  let code = '';
  let shops = 0;
  const owners = new Map<string, SyncSession>();
  const tellOwner = (_title: string, text: string) => void (code = /\b\d{6}\b/.exec(text)?.[0] ?? '');
  const cloud = await startCloud({ path: ':memory:', tellOwner });
  const folders: string[] = [];
  const ask = (path: string, data: object) =>
    apiFetch(
      { baseUrl: service.cloud.origin, token: '', apiKey: '' },
      path,
      { method: 'POST', body: { data } },
      new AbortController().signal,
    );
  const service: TestService = {
    cloud,
    async putBack(copy, tills) {
      const folder = mkdtempSync(join(tmpdir(), 'tavo-cloud-'));
      folders.push(folder);
      writeFileSync(join(folder, 'cloud.db'), copy);
      await service.cloud.close();
      service.cloud = await startCloud({ path: join(folder, 'cloud.db'), tellOwner });
      for (const till of tills) till.session = { ...till.session, baseUrl: service.cloud.origin };
    },
    async close() {
      await service.cloud.close();
      for (const folder of folders) rmSync(folder, { recursive: true });
    },
    async signIn(email) {
      const known = owners.get(email) ?? (await service.openShop(email));
      owners.set(email, known);
      return known;
    },
    async openShop(email) {
      const name = `shop${++shops}`;
      const owner = { name, company: name, username: name, email: email ?? `${name}@shop.pk`, password: 'long enough' };
      const registered = await ask('/api/signup', { ...owner, phone: `+92${3_000_000_000 + shops}` });
      const key = isPlainObject(registered) && registered.registration_key;
      const answer = await ask('/api/validate-otp', { otp_code: code, registration_key: key });
      if (!isPlainObject(answer)) throw new Error('The service signed nobody in.');
      return { token: String(answer.token), baseUrl: service.cloud.origin, cloudBooks: cloudBooksIn(answer) };
    },
  };
  return service;
}

/** Two tills of a new shop, which both know its soap and its customer Bilal. */
export async function openTwoTills(service: TestService): Promise<[TestTill, TestTill]> {
  const session = await service.openShop();
  const [front, back] = [new TestTill(session), new TestTill(session)];
  await front.write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', salePrice: 100, stock: 50 } });
  await front.write({ kind: 'createParty', form: { name: 'Bilal' } });
  await untilQuiet(front, back);
  return [front, back];
}

export interface Call {
  method: string;
  path: string;
  body: unknown;
}

/** The line between a till and the service. It may deliver a call, or not, and do anything before and after. */
export type Line = (call: Call, deliver: () => Promise<unknown>) => Promise<unknown>;

interface Backup {
  database: Buffer;
  settings: HostSettings;
}

let tills = 0;

export class TestTill {
  db: Database.Database;
  /** The calls of the latest sync. */
  calls: Call[] = [];
  /** Warnings that the sync has logged. */
  readonly warnings: string[] = [];
  /** How many times the sync has written to the books or the settings. */
  writes = 0;
  /** By how much its clock is off. */
  minutesAhead = 0;
  /** The protected storage. */
  readonly vault = new Map<string, string>();
  private readonly secrets: Secrets = {
    get: async (name) => this.vault.get(name),
    set: async (name, value) => void this.vault.set(name, value),
    delete: async (name) => void this.vault.delete(name),
    edit: async (change) => change(this.vault),
    all: async () => this.vault,
  };
  private tillKeys: string | undefined;
  private readonly keys = {
    get: async () => this.tillKeys,
    set: async (_name: string, value: string) => void (this.tillKeys = value),
  };
  private settings: HostSettings;
  readonly deviceId = `till-${++tills}`;
  private readonly log = {
    info: () => undefined,
    warn: (line: unknown) => void this.warnings.push(String(line)),
    error: (line: unknown) => void this.warnings.push(String(line)),
  };
  private readonly erp = new ErpService(
    () => this.db,
    { pushExcept: () => undefined, isLoadedFor: () => true },
    this.log,
  );
  private line: Line = (_call, deliver) => deliver();
  private writesUntilCut = Infinity;
  private host: Sync;
  readonly staff: Staff;

  constructor(
    public session: SyncSession,
    private readonly steps = SYNC_STEPS,
    backup?: Backup,
  ) {
    this.db = backup ? new Database(backup.database) : openTestDatabase().db;
    this.settings = backup?.settings ?? structuredClone<HostSettings>(HOST_DEFAULTS);
    this.host = this.start();
    this.staff = openStaff({ erp: this.erp, engine: this.host.engine, secrets: this.secrets, log: this.log });
  }

  backUp(): Backup {
    return { database: this.db.serialize(), settings: structuredClone(this.settings) };
  }

  /** Puts a backup in the place of this till's books. Damaged books can't tell what the cloud holds. */
  async restore(
    { database, settings }: Backup,
    { areDamaged = false, answer = 'undo' }: { areDamaged?: boolean; answer?: LaterChanges } = {},
  ): Promise<void> {
    const folder = mkdtempSync(join(tmpdir(), 'tavo-restored-'));
    const [restored, replaced] = [join(folder, 'restored.db'), join(folder, 'replaced.db')];
    writeFileSync(restored, database);
    writeFileSync(replaced, areDamaged ? 'damaged' : this.db.serialize());
    const prepared = openConnection(restored);
    carryCountersOver(areDamaged ? undefined : () => this.db, prepared);
    prepared.close();
    const areStaffHere = (await this.roster()).length > 0;
    await settleLaterChanges({ restored, replaced, answer, areStaffHere, hasOtherTills: true });
    if (existsSync(restored)) {
      const file = new Database(restored);
      // A database with a write-ahead log can't be opened in memory.
      file.pragma('journal_mode = DELETE');
      this.db.close();
      this.db = new Database(file.serialize());
      file.close();
    }
    rmSync(folder, { recursive: true });
    this.settings = { ...settings, syncCursors: undefined };
    this.host = this.start();
  }

  /** Somebody sets its clock while the program runs. By the old one, the computer was switched on at that time. */
  async setClock(minutesAhead: number, switchedOn = new Date(0)): Promise<void> {
    const minutesLater = minutesAhead - this.minutesAhead;
    await byClock(minutesAhead, this.db, () =>
      this.erp.changeInBackground((exec) => followClock(exec, switchedOn, minutesLater)),
    );
    setDatabaseClock(minutesAhead, this.db);
    this.minutesAhead = minutesAhead;
  }

  get series(): string | undefined {
    return this.settings.sync?.series;
  }

  async write(op: ErpWriteOp): Promise<void> {
    await byClock(this.minutesAhead, this.db, () => this.erp.inTurn(() => applyWrite(this.erp.executor, op)));
  }

  nextSaleNumber(): Promise<number> {
    return this.erp.largestSaleNumber('INV').then((last) => last + 1);
  }

  books(): Promise<BusinessData> {
    return this.erp.inTurn(() => hydrateAll(this.erp.executor));
  }

  /** Whether a scan waits for items that the running sync may bring. */
  bringsItems(): boolean {
    return this.host.engine.getSyncStatus().bringsItems ?? false;
  }

  /** One cycle. After a power cut, which comes before the given write, the program is started again. */
  async sync(line: Line = (_call, deliver) => deliver(), cutAtWrite = Infinity): Promise<SyncStatus> {
    [this.calls, this.line, this.writesUntilCut] = [[], line, cutAtWrite];
    const status = await byClock(this.minutesAhead, this.db, () => this.host.engine.start(this.session));
    if (this.writesUntilCut < 0) this.host = this.start();
    return status;
  }

  /** Somebody reads what differed between the tills. */
  readDifferences(): Promise<void> {
    return this.host.engine.forgetDifferences();
  }

  /** The calls of the latest sync that sent something of the shop's. */
  sent(): Call[] {
    return this.calls.filter(({ method, path }) => method !== 'GET' && path !== TILL_KEY_PATH);
  }

  roster() {
    return this.host.getLocalSharedUsersForRenderer();
  }

  wipeIfSynced() {
    this.writesUntilCut = Infinity;
    return this.host.wipeIfSynced();
  }

  private start(): Sync {
    const { erp } = this;
    const mortal = (exec: ErpExecutor): ErpExecutor => ({
      query: exec.query,
      writeTx: async (statements) => {
        this.beforeWrite();
        await exec.writeTx(statements);
      },
    });
    return openSync({
      erp: {
        executor: erp.executor,
        changeInBackground: (work) => erp.changeInBackground((exec) => work(mortal(exec))),
        numberSalesAfter: (known) => erp.numberSalesAfter(known),
        onReset: (listener) => erp.onReset(listener),
        resetUnless: (look) => erp.resetUnless(look),
      },
      settings: {
        getSettings: () => this.settings,
        setSettings: async (patch) => {
          this.beforeWrite();
          return (this.settings = mergeIn(this.settings, patch));
        },
      },
      log: this.log,
      addresses: { apiBaseUrl: '', cloudApiBaseUrl: '', cloudApiKey: '' },
      deviceId: this.deviceId,
      images: { readImage: async () => null, hasImage: async () => true, keepImage: async () => undefined },
      readPassword: (name) => readStaffPassword(this.secrets, name),
      steps: this.steps,
      isSaleOpen: () => false,
      secrets: this.keys,
      hasOtherTills: true,
      tellSettings: () => undefined,
      send: (credentials, path, options, signal) => {
        const call = { method: options.method ?? 'GET', path, body: options.body };
        this.calls.push(call);
        const baseUrl = this.session.baseUrl ?? '';
        const deliver = () => apiFetch({ ...credentials, baseUrl }, path, options, signal);
        return byRightClock(this.minutesAhead, () => this.line(call, deliver));
      },
    });
  }

  private beforeWrite(): void {
    if (--this.writesUntilCut >= 0) return void this.writes++;
    // Of what the books were storing, nothing is on the disk yet.
    if (this.db.inTransaction) this.db.exec('ROLLBACK');
    this.host.engine.endCycle('The power is cut.');
    throw new Error('The power is cut.');
  }
}

/** Syncs the tills in turn until none of them has anything to send or to take in. */
export async function untilQuiet(...all: TestTill[]): Promise<void> {
  const MOST_ROUNDS = 6;
  for (let round = 1; ; round++) {
    const unrest: string[] = [];
    for (const till of all) {
      const before = till.writes;
      const { lastError, pendingCount } = await till.sync();
      if (lastError !== null) unrest.push(`${lastError} (${till.warnings.at(-1)})`);
      if (pendingCount > 0) unrest.push(`${pendingCount} pending`);
      if (till.writes > before) unrest.push(`${till.writes - before} writes`);
      unrest.push(...till.sent().map(({ path }) => `sent ${path}`));
    }
    if (unrest.length === 0) return;
    if (round === MOST_ROUNDS) throw new Error(`The tills don't come to rest: ${unrest.join('; ')}`);
  }
}
