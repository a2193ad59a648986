import { Listeners } from '#basics/listeners';
import { CHANNELS, areaOf, verbOf, type HostApi } from './channels';
import {
  LOAD_ANEW,
  inFullSteps,
  packArgs,
  writePageMessage,
  type Greeting,
  type HostMessage,
  type PageMessage,
} from './protocol';

export type ConnectionState = 'connecting' | 'connected' | 'lost';

export type BridgeConnection = ReturnType<typeof connectBridge>;

/** The part of the browser's WebSocket that the bridge uses. */
interface Socket {
  send(text: string): void;
  close(code?: number): void;
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void;
  addEventListener(type: 'close', listener: () => void): void;
}

interface Options {
  /** Where the host listens, with the window's id if it has one: `ws://127.0.0.1:4100/bridge?window=1`. */
  url: string;
  /** The books and the sign-in for which the host has loaded the page. */
  loadedFor?: string | undefined;
  openSocket?: (url: string) => Socket;
  /** Whether the host still listens there, and no other program. Asked before each connection, which brings it the key. */
  isHostThere?: () => Promise<boolean>;
}

interface Outcome {
  result?: unknown;
  error?: string;
  /** The host received the call, but its answer was lost. */
  isUnanswered?: boolean;
}

interface Call {
  message: NonNullable<PageMessage['call']>;
  sent: boolean;
  settle: (outcome: Outcome) => void;
  timeout: ReturnType<typeof setTimeout> | undefined;
}

const NOT_RUNNING = "TAVO isn't answering. If its window doesn't come back by itself, start the program again.";
const RESTARTED =
  'TAVO was started again before it could answer. Look whether your last change was saved before you repeat it.';

const TOO_MUCH = 'That is too much at once. Do it in smaller parts.';

/** How long a call may wait for a connection before it fails. */
const TIMEOUT_MS = 15_000;

/** The host keeps its messages until the page confirms them: at the latest after this many, or after this time. */
const MOST_UNCONFIRMED = 20;
const CONFIRM_WITHIN_MS = 1000;

/** The host ended while it was running a call. Only the stored data can tell whether the call took effect. */
export class UnansweredError extends Error {}

/** After so many tries a call is given up, because the call itself may be what makes the host crash. */
const MOST_TRIES = 3;

/** Asks again when the host was restarted before it could answer. Only for calls that are safe to repeat. */
export async function untilAnswered<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  for (let tries = 1; ; tries++) {
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof UnansweredError) || tries === MOST_TRIES) throw error;
    }
  }
}

/** The page's end of the bridge. It reconnects by itself, and a call sent just before a break is never run twice. */
export function connectBridge({ url, loadedFor, openSocket = openWebSocket, isHostThere = async () => true }: Options) {
  const session = crypto.randomUUID();
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Listeners<unknown>>();
  const stateListeners = new Listeners<ConnectionState>();
  const restartListeners = new Listeners();
  const overListeners = new Listeners();
  let isOver = false;
  let state: ConnectionState = 'connecting';
  let socket: Socket | undefined;
  let greeted = false;
  let lastCall = 0;
  let seen = 0;
  let confirmed = 0;
  let attempt = 0;
  let closed = false;

  const changeTo = (next: ConnectionState): void => {
    state = next;
    stateListeners.tell(next);
  };

  const transmit = (call?: PageMessage['call']): void => {
    const text = writePageMessage({ call, seen });
    if (text === undefined) return void (call && settle(call.number, { error: TOO_MUCH }));
    confirmed = seen;
    socket?.send(inFullSteps(text));
  };

  const confirmInTime = (): void => {
    const unconfirmed = seen - confirmed;
    const confirmRest = (): void => {
      if (state === 'connected' && seen > confirmed) transmit();
    };
    if (unconfirmed >= MOST_UNCONFIRMED) transmit();
    else if (unconfirmed === 1) setTimeout(confirmRest, CONFIRM_WITHIN_MS);
  };

  const settle = (number: number, outcome: Outcome): void => {
    const call = calls.get(number);
    if (!call) return;
    calls.delete(number);
    clearTimeout(call.timeout);
    call.settle(outcome);
  };

  const end = (): void => {
    if (isOver) return;
    isOver = true;
    for (const number of [...calls.keys()]) settle(number, { error: LOAD_ANEW });
    close();
    overListeners.tell();
  };

  const greet = ({ resumed, lastCall: received, ...greeting }: Greeting): void => {
    loadedFor = greeting.loadedFor;
    const restarted = greeted && !resumed;
    greeted = true;
    attempt = 0;
    for (const [number, call] of [...calls]) {
      if (call.sent && restarted) settle(number, { error: RESTARTED, isUnanswered: true });
      else if (!call.sent || number > received) {
        call.sent = true;
        clearTimeout(call.timeout);
        transmit(call.message);
      }
    }
    // Told also to a page that was connected, as it may be another person's from now on.
    changeTo('connected');
    if (restarted) restartListeners.tell();
  };

  const receive = (message: HostMessage): void => {
    if ('hello' in message) return greet(message.hello);
    if ('isOver' in message) return end();
    if (message.number <= seen) return;
    seen = message.number;
    confirmInTime();
    if ('answer' in message) return settle(message.answer, message);
    listeners.get(message.push)?.tell(message.value);
  };

  const connect = async (): Promise<void> => {
    const isThere = await isHostThere();
    if (closed) return;
    if (!isThere) return connectAgain();
    const address = new URL(url);
    address.searchParams.set('session', session);
    address.searchParams.set('seen', String(seen));
    if (loadedFor !== undefined) address.searchParams.set('loadedFor', loadedFor);
    const opened = openSocket(address.href);
    socket = opened;
    opened.addEventListener('message', (event) => receive(JSON.parse(String(event.data)) as HostMessage));
    opened.addEventListener('close', () => closed || connectAgain());
  };

  const connectAgain = (): void => {
    if (state !== 'lost') changeTo('lost');
    setTimeout(() => void connect(), Math.min(1000, 100 * 2 ** attempt++));
  };

  const close = (): void => {
    closed = true;
    socket?.close(1000);
  };

  const call = (channel: string, args: unknown[]): Promise<unknown> =>
    new Promise((resolve, reject) => {
      if (isOver) return reject(new Error(LOAD_ANEW));
      const message = { number: ++lastCall, channel, args: packArgs(args) };
      const sent = state === 'connected';
      const timeout = sent ? undefined : setTimeout(() => settle(message.number, { error: NOT_RUNNING }), TIMEOUT_MS);
      calls.set(message.number, {
        message,
        sent,
        timeout,
        settle: ({ result, error, isUnanswered }) => {
          if (error === undefined) resolve(result);
          else reject(isUnanswered ? new UnansweredError(error) : new Error(error));
        },
      });
      if (sent) transmit(message);
    });

  const listen = (channel: string, listener: (value: unknown) => void): (() => void) => {
    // The same function may be registered several times, and each registration ends by itself.
    const own = (value: unknown): void => listener(value);
    const all = listeners.get(channel) ?? new Listeners();
    listeners.set(channel, all);
    return all.add(own);
  };

  void connect();
  return {
    api: buildApi(call, listen),
    state: () => state,
    /** The books and the sign-in that the host knows the page by now. No page of another sign-in can find them out. */
    loadedFor: () => loadedFor,
    onState: stateListeners.add,
    /** Runs when the host was restarted while this page was open: all that it has read must be read again. */
    onHostRestarted: restartListeners.add,
    /** Runs when the host refuses this page until it is loaded anew, for other books or another person. */
    onOver: overListeners.add,
    /** By which the host knows this page. */
    id: session,
    close,
  };
}

function openWebSocket(address: string): Socket {
  return new WebSocket(address);
}

type CallChannel = (channel: string, args: unknown[]) => Promise<unknown>;
type ListenTo = (channel: string, listener: (value: unknown) => void) => () => void;

function buildApi(call: CallChannel, listen: ListenTo): HostApi {
  const api: Record<string, Record<string, unknown>> = {};
  for (const [channel, declared] of Object.entries(CHANNELS)) {
    const area = (api[areaOf(channel)] ??= {});
    if (declared.kind === 'push')
      area[declared.method] = (listener: (value: unknown) => void) => listen(channel, listener);
    else if (declared.kind === 'request') area[verbOf(channel)] = (...args: unknown[]) => call(channel, args);
    else area[verbOf(channel)] = (...args: unknown[]) => void call(channel, args).catch(() => undefined);
  }
  // Built from the table that the type comes from, entry by entry; the compiler can't follow that.
  return api as unknown as HostApi;
}
