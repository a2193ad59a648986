/*
 * Starts several programs against one test service and drives them from outside, through their
 * pages and their database files. A run begins with tills, which opens a shop and signs every page
 * in, and finishes with end. In between, most helpers run code inside a page and reach the program
 * through its global api, so their arguments must survive being copied into the page.
 */
import { startTestService, type TestService } from '#main/sync/testTills';
import { startProgram, WELCOME_DISMISSED, type Program } from './tests/program';
import { signIn, signOut, tryToSignIn } from './tests/shop';
import type { Page } from 'playwright-core';
import Database from 'better-sqlite3';
import { join } from 'node:path';
export { signIn, signOut, tryToSignIn };
export async function open(program: Program, path?: string): Promise<Page> {
  const page = await program.openPage(path);
  await page.evaluate((key) => localStorage.setItem(key, '1'), WELCOME_DISMISSED);
  return page;
}
export async function tills(count: number): Promise<{ service: TestService; programs: Program[]; pages: Page[] }> {
  const service = await startTestService();
  await service.openShop();
  const env = { API_BASE_URL: service.cloud.origin };
  // The programs start side by side and share one service, so what one till syncs can reach
  // another.
  const programs = await Promise.all(Array.from({ length: count }, () => startProgram({ env })));
  const pages = await Promise.all(programs.map((p) => open(p)));
  for (const page of pages) await signIn(page, 'shop1', 'long enough');
  return { service, programs, pages };
}
/**
 * The phone is blank unless the user brings one, since the spread comes after it. Permissions
 * travel as JSON text, or as null when there are none.
 */
export const addStaff = (page: Page, user: { localId: string; name: string; phone?: string; role: string; username: string; password: string; permissions?: object | null }) =>
  page.evaluate((u) => (globalThis as any).api.sharedUsers.upsert({ phone: '', ...u, permissions: u.permissions ? JSON.stringify(u.permissions) : null }), user);
export const addRole = (page: Page, localId: string, name: string, permissions: object) =>
  page.evaluate(([localId, name, permissions]) => (globalThis as any).api.customRoles.upsert({ localId, name, description: '', permissions }), [localId, name, JSON.stringify(permissions)] as const);
export const sync = (page: Page): Promise<any> =>
  page.evaluate(async () => {
    const api = (globalThis as any).api;
    // The token comes from the session stored by signing in, so a page must be signed in before it
    // can sync.
    const { token, cloudBooks } = JSON.parse((await api.secrets.load())['account.session'] ?? '');
    return api.sync.start({ token, cloudBooks: cloudBooks ?? null });
  });
export const call = (page: Page, channel: string, ...args: unknown[]): Promise<any> =>
  page.evaluate(async ([channel, args]) => {
    // 'erp:write' becomes api.erp.write.
    const [area, verb] = (channel as string).split(':');
    // A failure comes back as its message, so a caller can log it and go on.
    try { return { ok: await (globalThis as any).api[area!][verb!](...(args as unknown[])) }; } catch (e) { return { error: String((e as Error).message) }; }
  }, [channel, args] as const);
export function stored(program: Program, sql: string): unknown[] {
  // Opened for reading only, so a query can't change the books of a running program.
  const db = new Database(join(program.dataFolder, 'tavo.db'), { readonly: true });
  try { return db.prepare(sql).all(); } finally { db.close(); }
}
export async function end(t: { service: TestService; programs: Program[] }) {
  await Promise.all(t.programs.map((p) => p.remove()));
  await t.service.cloud.close();
}
