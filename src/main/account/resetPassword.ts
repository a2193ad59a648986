// `npm run reset-password`: the way back in for a shop whose accounts are on its own computer. Being able to open the
// data folder is the proof of who asks.
import { existsSync } from 'node:fs';
import { accountNamed } from '#cloud/accounts';
import { setNewPassword } from '#cloud/newPassword';
import { openCloudStore } from '#cloud/store';
import { makeNewFilesPrivate } from '#platform/files';
import { openTerminal, type Terminal } from '#platform/terminal';
import { accountsPath, dataFolderOf } from '../dataFolder';
import { readEnvironment } from '../environment';
import { explain } from '../failures';

const terminal = openTerminal();
try {
  console.log(await resetPassword(terminal));
} catch (error) {
  console.error(`Nothing was changed. ${explain(error)}`);
  process.exitCode = 1;
} finally {
  terminal.close();
}

async function resetPassword({ ask, askInSecret }: Terminal): Promise<string> {
  if (process.argv.length > 2)
    throw new Error('Run the command with nothing after it: other users of this computer can read what stands there.');
  if (readEnvironment().apiBaseUrl)
    throw new Error('The accounts of this shop are with its cloud service. Use "Forgot password?" when you sign in.');
  const dataFolder = dataFolderOf();
  if (!existsSync(accountsPath(dataFolder)))
    throw new Error(
      `No accounts were found in ${dataFolder}. Run this as the user who runs TAVO, with the same TAVO_DATA_DIR.`,
    );

  makeNewFilesPrivate();
  const store = openCloudStore(accountsPath(dataFolder));
  try {
    const account = accountNamed(store, (await ask('Username or email: ')).trim());
    if (!account) throw new Error('There is no such account on this computer. Check the spelling.');
    const password = await askInSecret('New password: ');
    if (password !== (await askInSecret('New password again: ')))
      throw new Error('The two passwords differ. Try again.');
    await setNewPassword(store, account.id, password);
    return `The password of ${account.username} is changed. Sign in with the new one.`;
  } finally {
    store.close();
  }
}
