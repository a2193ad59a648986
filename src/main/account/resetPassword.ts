// `npm run reset-password`, for accounts on the shop's own computer: who can open the folder may do it.
import { existsSync } from 'node:fs';
import { accountNamed } from '#cloud/accounts';
import { setNewPassword } from '#cloud/newPassword';
import { openCloudStore } from '#cloud/store';
import { openTerminal, type Terminal } from '#platform/terminal';
import { accountsPath, dataFolderOf, prepareDataFolder, sharedFolderOf } from '../dataFolder';
import { readEnvironment } from '../environment';
import { explain } from '../failures';
import { expectNewPassword } from './ownersPassword';
import { serviceOfTill } from './serviceOfTill';

/**
 * What `resetPassword` returns goes to the standard output and what it throws to the error output,
 * with exit code 1.
 */
const terminal = openTerminal();
try {
  console.log(await resetPassword(terminal));
} catch (error) {
  console.error(`Nothing was changed. ${explain(error)}`);
  // Sets the code without ending the process at once, so that the terminal is still closed below.
  process.exitCode = 1;
} finally {
  terminal.close();
}

/**
 * Looks for the account in each service that keeps accounts here, lets the user choose if two have
 * it, and stores the password once it was typed twice alike. The returned text is what the user
 * reads at the end.
 */
async function resetPassword({ ask, askInSecret }: Terminal): Promise<string> {
  // The first two entries are Node and the script. `amna secret` after the command would make it
  // four.
  if (process.argv.length > 2)
    throw new Error('Run the command with nothing after it: other users of this computer can read what stands there.');
  const address = await serviceOfTill(dataFolderOf(), readEnvironment().apiBaseUrl);
  const services = servicesHere(address);
  // `servicesHere` has left out folders without an accounts file, so a mistyped folder isn't
  // created here.
  for (const { folder } of services) await prepareDataFolder(folder);
  const stores = services.map(({ folder, name }) => ({ name, folder, store: openCloudStore(accountsPath(folder)) }));
  try {
    const typed = (await ask('Username or email: ')).trim();
    // Keeps the open store beside its account, since the password must be written to the store in
    // which the account was found.
    const found = stores.flatMap((service) => {
      const account = accountNamed(service.store, typed);
      return account ? [{ ...service, account }] : [];
    });
    // `expectNewPassword` writes to the till's own list, so it is called only when no store has
    // the account. If it answers false, `choose` throws with the reason.
    if (found.length === 0 && (await expectNewPassword(dataFolderOf(), typed)))
      return 'The till on this computer now takes another password from you than before: sign in, or create your account anew. The account itself is kept elsewhere or lost, so nothing was changed there.';
    const { account, name, folder, store } = await choose(found, ask, address);
    console.log(`This is the account ${account.username} (${account.email}) of ${name}, in ${folder}.`);
    const password = await askInSecret('New password: ');
    // Compares only. A password that is too short but typed twice alike goes on to
    // `setNewPassword`.
    if (password !== (await askInSecret('New password again: ')))
      throw new Error('The two passwords differ. Try again.');
    await setNewPassword(store, account.id, password);
    // Comes after the account has taken the password, so a refused one leaves the till's list
    // alone. It drops this password from the replaced ones, which the till would turn away. The
    // e-mail address is passed because owners are listed under it, whatever was typed.
    await expectNewPassword(dataFolderOf(), account.email, password);
    return `The password of ${account.username} at ${name} is changed. Sign in with the new one, once on each till: until then it shares no books. The logins of your staff stay: see under Sync & Share whether you know all of them.`;
  } finally {
    // Runs after an early return or a failure too.
    for (const { store } of stores) store.close();
  }
}

interface Service {
  /**
   * Worded to fit into a sentence, as in "of this till alone".
   */
  name: string;
  folder: string;
}

/** The services that keep their accounts on this computer. */
function servicesHere(address: string): Service[] {
  // Accounts behind `https:` are elsewhere. The empty list leads to the message about the cloud
  // service in `choose`.
  if (address.startsWith('https:')) return [];
  const shared = { name: 'the service that tills share', folder: sharedFolderOf() };
  const own = { name: 'this till alone', folder: dataFolderOf() };
  const here = [shared, own].filter(({ folder }) => existsSync(accountsPath(folder)));
  // A till whose service is on another computer may still have accounts that it has left.
  return address && here.includes(shared) ? [shared] : here;
}

/** A shop that began with one till has the same account at both services. */
async function choose<Found extends Service>(found: Found[], ask: Terminal['ask'], address: string): Promise<Found> {
  const [first] = found;
  if (!first)
    throw new Error(
      address.startsWith('https:')
        ? 'The accounts of this shop are with its cloud service. Use "Forgot password?" when you sign in.'
        : `There is no such account in ${sharedFolderOf()} or ${dataFolderOf()}. Check the spelling, and run this on the computer that keeps the accounts, as the user who runs TAVO or its service there, with the same TAVO_DATA_DIR or TAVO_CLOUD_DIR. Staff get a new password from the owner.`,
    );
  if (found.length === 1) return first;
  for (const [place, { name, folder }] of found.entries()) console.log(`  ${place + 1}: ${name}, in ${folder}`);
  // "2" gives index 1. An empty answer gives -1 and a word gives NaN, so both find nothing and
  // fail below.
  const chosen = found[Number(await ask('Two services have this account. Which one, 1 or 2? ')) - 1];
  if (!chosen) throw new Error('That is neither 1 nor 2.');
  return chosen;
}
