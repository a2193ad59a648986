/*
 * Removes a staff member at one till while she is signed in at another, then logs every half
 * minute whether the second till has shown that her sign-in ended. Some rounds also write as her,
 * and the run stops at the first write that fails.
 */
import { tills, addStaff, sync, call, end, signOut, signIn, stored } from './own-lib2';
import { resolveRole } from '#shared/permissions/roles';
const t = await tills(2);
try {
  const [office, counter] = t.pages as [any, any];
  await addStaff(office, { localId: 'u_1', name: 'Mona', role: 'manager', username: 'mona', password: '1234', permissions: resolveRole('manager').permissions });
  // Nine parties, one for each delete tried below, in rounds 0, 3, 6 and so on up to 24.
  for (let i = 0; i < 9; i++) await call(office, 'erp:write', { kind: 'createParty', form: { name: `Party ${i}`, phone: `0300${i}` } });
  await sync(office); await sync(counter); await signOut(counter); await signIn(counter, 'mona', '1234'); await sync(counter);
  // Gives -1 when the page can't be asked, which keeps that apart from 0, where the notice isn't
  // there.
  const out = () => counter.getByText('Your sign-in has ended').count().catch(() => -1);
  await counter.evaluate('api.autoUpdate.reportActiveSale(true)');
  await office.evaluate(`api.sharedUsers.remove('u_1')`);
  console.log('removed', new Date().toISOString(), (await sync(office)).lastError);
  const began = Date.now();
  for (let i = 0; i < 25; i++) {
    await new Promise((d) => setTimeout(d, 30_000));
    const [party] = stored(t.programs[1]!, 'select id from companies order by id desc limit 1') as { id: number }[];
    const answer = i % 3 === 0 && party ? await call(counter, 'erp:write', { kind: 'deleteParty', id: party.id }) : undefined;
    console.log(Math.round((Date.now() - began) / 1000), 's, out:', await out(), answer && (answer.error ?? 'deleted a party'));
    if (answer?.error) break;
  }
} finally { await end(t); }
