import { sleep } from '#basics/sleep';
import { notify } from '#kit/toasts/notify';
import { syncEngine, syncNow } from './syncNow';

const LOOK_AGAIN_MS = 300;

/**
 * After a sign-in on a new computer, the shop's items come only with the first sync. This waits for them, until `isHere`
 * finds the wanted one. Later another till may have added it: nobody waits for that, but the next scan finds it. It never
 * fails.
 */
export async function untilItemsCame(isHere: () => boolean): Promise<void> {
  if (isHere()) return;
  if (!(await areItemsComing())) return void syncNow();
  const wait = async (): Promise<void> => {
    do await sleep(LOOK_AGAIN_MS);
    while (!isHere() && (await areItemsComing()));
  };
  const until = wait();
  const body = 'What you scanned is added as soon as it is here.';
  notify({ title: 'Your items are still on their way', body, intent: 'info', until });
  await until;
}

async function areItemsComing(): Promise<boolean> {
  const status = await syncEngine()
    .then((engine) => engine.status())
    .catch(() => undefined);
  return status?.bringsItems === true;
}
