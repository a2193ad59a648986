import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Message, sessionBus } from '@jellybrick/dbus-next';
import { findProgram } from './programs';

const NAME = 'org.freedesktop.Notifications';

/** Undefined where no test can have a bus of its own. */
export const BUS_PROGRAM = findProgram('dbus-daemon');

interface TestNotifications {
  /** For `DBUS_SESSION_BUS_ADDRESS`. */
  address: string;
  /** The application, the title and the text of each notification. */
  shown: string[][];
  close(): void;
}

/** A session bus of its own with a program that takes notifications, as a desktop has it. */
export async function openTestNotifications(): Promise<TestNotifications> {
  const daemon = spawn(BUS_PROGRAM ?? '', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [printed] = (await once(daemon.stdout, 'data')) as [Buffer];
  const address = String(printed).trim();
  const bus = sessionBus({ busAddress: address });
  const shown: string[][] = [];
  bus.addMethodHandler((message: Message) => {
    if (message.member !== 'Notify') return false;
    const [application, , , title, text] = message.body as string[];
    shown.push([application ?? '', title ?? '', text ?? '']);
    bus.send(Message.newMethodReturn(message, 'u', [shown.length]));
    return true;
  });
  await bus.requestName(NAME, 0);
  return {
    address,
    shown,
    close() {
      bus.disconnect();
      daemon.kill();
    },
  };
}
