import { Listeners } from '#basics/listeners';
import {
  CHANNELS,
  areaOf,
  type Area,
  type AreaHandlers,
  type Channel,
  type PushChannel,
  type ValueOf,
} from './channels';
import {
  LOAD_ANEW,
  MOST_IN_ALL,
  inFullSteps,
  readPageMessage,
  unpackArgs,
  type HostMessage,
  type PageMessage,
} from './protocol';
import { readSent, type CallChannel } from './sentValues';

/** One open page. It outlives a lost connection for a while, so that nothing is lost with it. */
export interface Caller {
  readonly id: string;
  /** The application window that shows the page; none for a page in an ordinary browser tab. */
  readonly windowId: string | undefined;
  push<C extends PushChannel>(channel: C, value: ValueOf<C>): void;
  /** Runs when the page is gone for good. */
  onGone(listener: () => void): void;
}

/** The part of a WebSocket that the bridge uses. */
interface BridgeSocket {
  send(text: string): void;
  close(): void;
  /** Ends it without waiting for the other end. */
  terminate(): void;
  on(event: 'message', listener: (data: { toString(): string }) => void): unknown;
  on(event: 'close', listener: (code: number) => void): unknown;
}

interface PageInfo {
  session: string;
  windowId?: string | undefined;
  /** The newest host message that the page has. */
  seen: number;
  /** What the page was loaded for, as `BridgeServer.loadedFor` told it then. */
  loadedFor: string;
  /** The later somebody has loaded it, the higher. None for a page that has loaded itself, and for a line of a script. */
  loadedAs?: number;
}

type HandlersByArea = { [A in Area]: AreaHandlers<A, Caller> };
type Handler = (caller: Caller, ...args: unknown[]) => unknown;
type CallCheck = (page: Caller, channel: string, args: unknown[]) => Promise<void>;

/** How long a page without a connection may take to come back. */
const LINGER_MS = 60_000;
/** More calls than any page has at once. A script that sends thousands must not keep the host from all others. */
const MOST_AT_ONCE = 50;
/** No call begins while a page has more characters to confirm: unconfirmed answers fill the host's memory. */
const MOST_UNCONFIRMED = 50_000_000;
/**
 * For all pages together, also in calls that haven't ended. Five windows that open at once in a shop of 80,000 items have as
 * much for a moment.
 */
const MOST_KEPT = 300_000_000;
/** A script in a tab could open more. All pages and calls share the connections that the host takes. */
const MOST_PAGES = 50;
/** In letters. The sign-in screen has no more to say. */
const MOST_OF_STRANGERS = 200_000;
/** The page closed its connection itself: by its own call, or because it was closed or reloaded. */
const CLOSED_BY_PAGE = new Set([1000, 1001]);

/** The host's end of the bridge: runs what pages ask for and pushes messages to them. */
export class BridgeServer {
  private readonly handlers = new Map<string, Handler>();
  private readonly pages = new Map<string, Page>();
  private readonly watchers = new Set<(caller: Caller) => void>();
  private readonly shiftListeners = new Listeners();
  /** The calls that have begun and aren't answered yet, each with its channel. */
  private readonly underWay = new Map<Promise<void>, string>();
  /** No call begins before it has resolved. */
  private held: Promise<void> | undefined;
  private check: CallCheck | undefined;
  private books = '';
  /** The latest sign-in, with the page on which it was made, or sign-out. */
  shift: { name: string; isSomebodyIn: boolean; page?: string | undefined } = { name: '', isSomebodyIn: false };
  /** What those pages were loaded for whose person has signed out since. */
  private left: string | undefined;

  /** `explain` turns a failure into the sentence that the page shows. */
  constructor(
    private readonly explain: (error: unknown, channel: string) => string,
    private readonly mostKept = MOST_KEPT,
  ) {}

  /** Runs the check before each call. It refuses one by failing. */
  checkCalls(check: CallCheck): void {
    this.check = check;
  }

  /** Names the books that pages work on. All but `except` have to be loaded anew, as ids mean other items there. */
  openBooks(name: string, except?: Caller): void {
    this.books = name;
    this.endPages(except?.id);
  }

  /**
   * Names the time for which somebody is signed in. All pages but the one `signedInOn` are refused until they are
   * loaded anew: a tab may have been left open with a script in it.
   */
  openShift(name: string, signedInOn?: string): void {
    if (name === this.shift.name) return void (this.shift.page = signedInOn ?? this.shift.page);
    const isFresh = this.isLoadedFor(signedInOn);
    this.shift = { name, isSomebodyIn: true, page: signedInOn };
    this.endPages(isFresh ? signedInOn : undefined);
    this.shiftListeners.tell();
  }

  /** Runs when somebody has signed in: what the pages of the one before have begun is over. */
  readonly onShift = this.shiftListeners.add;

  /** Somebody has signed out. Their pages may still ask what the sign-in screen needs, but load themselves anew. */
  endShift(name: string): void {
    if (name === this.shift.name) return;
    this.left = this.loadedFor;
    this.shift = { name, isSomebodyIn: false };
  }

  /** For a new line. A page that has signed somebody in since connects again, should it send more. */
  get longestMessage(): number {
    return this.shift.isSomebodyIn ? MOST_IN_ALL : MOST_OF_STRANGERS;
  }

  /** The books and the sign-in for which a page is loaded now. Only a page that the browser itself loads may learn it. */
  get loadedFor(): string {
    return `${this.books}/${this.shift.name}`;
  }

  private endPages(except?: string): void {
    this.left = undefined;
    for (const page of [...this.pages.values()]) {
      if (page.id === except) page.loadedFor = this.loadedFor;
      if (this.isOver(page)) page.dismiss();
      else page.greet(true);
    }
  }

  private isOver({ loadedFor }: Pick<PageInfo, 'loadedFor'>): boolean {
    return loadedFor !== this.loadedFor && loadedFor !== this.left;
  }

  /**
   * Keeps all calls waiting until `release`, and checks them only then. `othersAreDone` resolves once those have ended that
   * had begun, but for calls of this `channel`.
   */
  holdCalls(channel: Channel): { othersAreDone: Promise<void>; release: () => void } {
    let release = (): void => undefined;
    this.held = new Promise<void>((resolve) => (release = resolve)).then(() => (this.held = undefined));
    const others = [...this.underWay].flatMap(([done, of]) => (of === channel ? [] : done));
    return { othersAreDone: Promise.all(others).then(() => undefined), release };
  }

  /** Resolves at once unless calls are held. */
  async untilFree(): Promise<void> {
    while (this.held) await this.held;
  }

  /** Each area is registered once, with a function for every channel that pages call. */
  register<A extends Area>(area: A, handlers: HandlersByArea[A]): void {
    for (const [verb, handler] of Object.entries(handlers)) {
      const channel = `${area}:${verb}`;
      if (this.handlers.has(channel)) throw new Error(`${channel} is registered twice`);
      // Anybody can call from a browser's console, so a handler checks what it keeps for others.
      this.handlers.set(channel, handler as Handler);
    }
  }

  /** Channels that pages may call and nobody serves. */
  unserved(): Channel[] {
    return channelNames().filter((channel) => CHANNELS[channel].kind !== 'push' && !this.handlers.has(channel));
  }

  /** Whether this page is open, and was loaded for whoever is in now. */
  isLoadedFor(id: string | undefined): boolean {
    return id !== undefined && this.pages.get(id)?.loadedFor === this.loadedFor;
  }

  /** Whether this page is open in an ordinary browser, where people write scripts. */
  isTab(id: string | undefined): boolean {
    return id !== undefined && this.pages.get(id)?.windowId === undefined;
  }

  callers(): Caller[] {
    return [...this.pages.values()];
  }

  /** Whether a page has a connection at this moment. One that crashed hasn't, though it still counts as open. */
  isConnected(caller: Caller): boolean {
    return this.pages.get(caller.id)?.isConnected() ?? false;
  }

  onPage(listener: (caller: Caller) => void): void {
    this.watchers.add(listener);
  }

  /** Reaches every open page. */
  push<C extends PushChannel>(channel: C, value: ValueOf<C>): void {
    this.pushExcept(undefined, channel, value);
  }

  pushExcept<C extends PushChannel>(except: Caller | undefined, channel: C, value: ValueOf<C>): void {
    const text = JSON.stringify(value);
    for (const page of this.pages.values()) if (page !== except) page.pushText(channel, text);
    this.limitKept();
  }

  /** The page for which most is kept must connect again, as after a restart of the host. It then reads everything anew. */
  private limitKept(): void {
    const pages = [...this.pages.values()];
    if (pages.reduce((sum, { kept }) => sum + kept, 0) <= this.mostKept) return;
    pages.reduce((most, page) => (page.kept > most.kept ? page : most)).cut();
  }

  /**
   * Answers whether there is room for one more page. It takes the place of tabs that were loaded before: at the sign-in screen
   * of all, as a script that somebody has left in one could keep the next person out.
   */
  private makeRoom({ windowId, loadedAs = 0 }: PageInfo): boolean {
    const latestFirst = [...this.pages.values()].toSorted((one, other) => other.loadedAs - one.loadedAs);
    const surplus = latestFirst.slice(this.shift.isSomebodyIn ? MOST_PAGES - 1 : 0);
    const isLater = (page: Page): boolean => page.loadedFor === this.loadedFor && page.loadedAs >= loadedAs;
    if (windowId === undefined && surplus.some(isLater)) return false;
    for (const page of surplus) if (page.windowId === undefined) page.dismiss();
    return true;
  }

  /** Takes over a connection whose sender has been checked. */
  connect(socket: BridgeSocket, info: PageInfo): void {
    const known = this.pages.get(info.session);
    // Another tab that has read the page's id must not go on in its place, neither now nor after the next sign-in.
    if (known?.isConnected()) return socket.close();
    if (known ? this.isOver(info) : info.loadedFor !== this.loadedFor || !this.makeRoom(info)) return dismiss(socket);
    const page = known ?? new Page(info, () => this.pages.delete(info.session));
    this.pages.set(info.session, page);
    page.take(socket, info.seen, known !== undefined);
    socket.on('message', (data) => {
      const text = data.toString();
      const message = text.length > this.longestMessage ? undefined : readPageMessage(text);
      // This loses nothing: a page of the program connects again and repeats the calls that didn't arrive.
      if (!message) return socket.close();
      page.forget(message.seen);
      if (!message.call || !page.accept(message.call.number)) return;
      page.asked += text.length;
      void this.inOrder(page, message.call.channel, text).then(() => (page.asked -= text.length));
      this.limitKept();
    });
    if (!known) for (const watcher of this.watchers) watcher(page);
  }

  /** Runs one-way calls, which a page doesn't wait for, in their order and before what it asks for afterwards. */
  private inOrder(page: Page, channel: string, text: string): Promise<void> {
    const done = page.told.then(() => page.inTurn(() => this.begin(page, text)));
    if (CHANNELS[channel as Channel]?.kind === 'oneWay') page.told = done;
    return done;
  }

  /** What waits is kept as it came: read, it can take twenty times the memory. */
  private async begin(page: Page, text: string): Promise<void> {
    await this.untilFree();
    const call = readPageMessage(text)?.call;
    if (!call) return;
    const done = this.answer(page, call).finally(() => this.underWay.delete(done));
    this.underWay.set(done, call.channel);
    await done;
  }

  private async answer(page: Page, { number, channel, args }: NonNullable<PageMessage['call']>): Promise<void> {
    try {
      const handler = this.handlers.get(channel);
      if (!handler) throw new Error(`This part of the program isn't there yet (${areaOf(channel)}).`);
      const sent = readSent(channel as CallChannel, unpackArgs(args));
      if (this.check) await this.check(page, channel, sent);
      // Asked last, because somebody may have signed in during the check.
      if (this.isOver(page)) throw new Error(LOAD_ANEW);
      const result = await handler(page, ...sent);
      // What waited until somebody else was in has been read with their rights.
      if (!this.isOver(page)) page.send({ answer: number, result });
      this.limitKept();
    } catch (error) {
      page.send({ answer: number, error: this.explain(error, channel) });
    }
  }
}

/** Tells a page that what it was loaded for is over, and hears nothing more of it. */
function dismiss(socket: BridgeSocket): void {
  socket.send(JSON.stringify({ isOver: true } satisfies HostMessage));
  socket.close();
}

const channelNames = (): Channel[] => Object.keys(CHANNELS) as Channel[];

class Page implements Caller {
  private socket: BridgeSocket | undefined;
  private sent = 0;
  private lastCall = 0;
  /** Messages that the page hasn't confirmed. */
  private waiting: { number: number; text: string }[] = [];
  /** Their length in all. */
  private unconfirmed = 0;
  /** The length of its calls that haven't ended. */
  asked = 0;
  private readonly goneListeners: (() => void)[] = [];
  /** Resolves when all its one-way calls so far are done. */
  told: Promise<void> = Promise.resolve();
  private linger: NodeJS.Timeout | undefined;
  private underWay = 0;
  private readonly line: (() => void)[] = [];
  private isGone = false;
  private isBeginning = false;

  readonly id: string;
  readonly windowId: string | undefined;
  readonly loadedAs: number;
  loadedFor: string;

  constructor(
    { session, windowId, loadedAs = 0, loadedFor }: PageInfo,
    private readonly leave: () => void,
  ) {
    this.id = session;
    this.windowId = windowId;
    this.loadedAs = loadedAs;
    this.loadedFor = loadedFor;
  }

  get kept(): number {
    return this.asked + this.unconfirmed;
  }

  isConnected(): boolean {
    return this.socket !== undefined;
  }

  push<C extends PushChannel>(channel: C, value: ValueOf<C>): void {
    this.pushText(channel, JSON.stringify(value));
  }

  pushText(channel: string, valueText: string | undefined): void {
    const number = ++this.sent;
    this.post(number, `{"number":${number},"push":${JSON.stringify(channel)},"value":${valueText ?? 'null'}}`);
  }

  send(message: { answer: number; result?: unknown; error?: string }): void {
    const number = ++this.sent;
    this.post(number, JSON.stringify({ number, ...message } satisfies HostMessage));
  }

  onGone(listener: () => void): void {
    this.goneListeners.push(listener);
  }

  /** False for a call that was sent again although it had arrived. */
  accept(call: number): boolean {
    if (call <= this.lastCall) return false;
    this.lastCall = call;
    return true;
  }

  /** Runs a call once the page has few enough under way and little to confirm, unless it has gone by then. */
  async inTurn(work: () => Promise<void>): Promise<void> {
    const waits = this.isBusy();
    if (waits && !this.isGone) await new Promise<void>((next) => this.line.push(next));
    else this.underWay++;
    if (!waits || !this.isGone) await work();
    this.underWay--;
    this.beginNext();
  }

  private isBusy(): boolean {
    return this.underWay >= MOST_AT_ONCE || this.unconfirmed > MOST_UNCONFIRMED;
  }

  /** One at a time, as the host hears of nothing else while one call follows the other. */
  private beginNext(): void {
    if (this.isBeginning || this.line.length === 0) return;
    this.isBeginning = true;
    setImmediate(() => {
      this.isBeginning = false;
      if (this.isBusy() && !this.isGone) return;
      this.underWay++;
      this.line.shift()?.();
      this.beginNext();
    });
  }

  /** Drops the messages that have arrived. */
  forget(seen: number): void {
    while (this.waiting[0] && this.waiting[0].number <= seen)
      this.unconfirmed -= this.waiting.shift()?.text.length ?? 0;
    this.beginNext();
  }

  /** Continues over a new connection, and sends again what was lost with the last one. */
  take(socket: BridgeSocket, seen: number, resumed: boolean): void {
    clearTimeout(this.linger);
    this.socket = socket;
    if (!resumed) this.sent = seen;
    this.greet(resumed);
    this.forget(seen);
    for (const { text } of this.waiting) socket.send(text);
    socket.on('close', (code) => {
      if (this.socket !== socket) return;
      this.socket = undefined;
      if (CLOSED_BY_PAGE.has(code)) this.end();
      else this.linger = setTimeout(() => this.end(), LINGER_MS).unref();
    });
  }

  greet(resumed: boolean): void {
    const { lastCall, loadedFor } = this;
    this.socket?.send(JSON.stringify({ hello: { resumed, lastCall, loadedFor } } satisfies HostMessage));
  }

  dismiss(): void {
    const { socket } = this;
    this.socket = undefined;
    if (socket) dismiss(socket);
    this.end();
  }

  /** Ends the page and its connection. It may connect again as a new one. */
  cut(): void {
    const { socket } = this;
    this.socket = undefined;
    socket?.terminate();
    this.end();
  }

  private post(number: number, message: string): void {
    if (this.isGone) return;
    const text = inFullSteps(message);
    this.waiting.push({ number, text });
    this.unconfirmed += text.length;
    this.socket?.send(text);
  }

  private end(): void {
    clearTimeout(this.linger);
    this.isGone = true;
    this.waiting = [];
    this.beginNext();
    this.leave();
    for (const listener of this.goneListeners) listener();
  }
}
