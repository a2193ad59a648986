// The hands and eyes of a cashier, whose time doesn't pass by itself: a sale of a minute takes a second.
import type { CDPSession, Page } from 'playwright-core';
import { SEARCH_BOX } from './till';

/** What a cashier sees at a glance. */
interface Screen {
  /** The name of the box or button with the cursor. */
  cursor: string;
  /** The row with the cursor, or else the marked one. */
  row: { item: string; qty: string; price: string } | undefined;
  /** The question or notice in front. */
  dialog: string;
  /** What keeps the sale from being saved. */
  fault: string;
  /** The lines of the list that is open, and the place of the marked one. */
  options: string[];
  marked: number;
  isEmpty: boolean;
}

export class Typist {
  readonly pressed: string[] = [];
  private keyboard: CDPSession | undefined;
  constructor(
    private readonly page: Page,
    /** Answers numbers from 0 to 1. */
    private readonly chance: () => number,
  ) {}

  between = (least: number, most: number): number => least + Math.floor(this.chance() * (most - least + 1));

  /** Lets time pass. */
  wait = (ms: number): Promise<void> => this.page.clock.runFor(ms);

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) {
      await this.wait(this.between(60, 220));
      this.pressed.push(key);
      await this.page.keyboard.press(key);
    }
  }

  /** Types a text, now and then with a slip that is put right at once. */
  async type(text: string): Promise<void> {
    for (const key of text) {
      if (this.chance() < 0.03) await this.press('7', 'Backspace');
      await this.press(key);
    }
  }

  /** Clicks into a box, though the cursor may be there already. */
  async click(box: string, role: 'textbox' | 'button' = 'textbox'): Promise<void> {
    await this.wait(this.between(200, 600));
    this.pressed.push(`(${box})`);
    await this.page.getByRole(role, { name: box, exact: true }).click();
  }

  /** Types a text, and Enter. */
  async enter(text: string): Promise<void> {
    await this.type(text);
    await this.press('Enter');
  }

  /** Waits for the next sale, as who looks up does. The program takes real time for that, and the hand rests. */
  async seeSaved(isStored = (): boolean => true): Promise<void> {
    for (const patience = Date.now() + 20_000; Date.now() < patience;) {
      const { isEmpty, dialog, fault } = await this.look();
      if ((isEmpty && isStored()) || dialog || fault) return;
      await new Promise((done) => setTimeout(done, 10));
    }
  }

  /** Loads the page anew, as after a crash, and looks for the sale that was open there. */
  async loadAnew(): Promise<void> {
    await this.wait(500);
    this.pressed.push('(reload)');
    await this.page.reload();
    for (const patience = Date.now() + 20_000; Date.now() < patience && (await this.look()).isEmpty;)
      await new Promise((done) => setTimeout(done, 10));
  }

  /** Scans a code. The hand needs a moment to get there, and the computer may hold up the keys after so many of them. */
  async scan(code: string, ...pauses: number[]): Promise<void> {
    await this.wait(this.between(120, 600));
    const parts = [0, ...pauses.toSorted((one, other) => one - other)];
    for (const [place, from] of parts.entries()) {
      const keys = `${code}\n`.slice(from, parts[place + 1]);
      this.pressed.push(`[${keys.trim()}]`);
      if (place > 0) await this.wait(this.between(60, 400));
      await this.sendAll(keys);
    }
  }

  /** A scanner doesn't wait for the page between its keys. */
  private async sendAll(keys: string): Promise<void> {
    this.keyboard ??= await this.page.context().newCDPSession(this.page);
    const { keyboard } = this;
    await Promise.all(
      [...keys].flatMap((text) => {
        const key = text === '\n' ? { key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 } : { key: text, text };
        return (['keyDown', 'keyUp'] as const).map((type) => keyboard.send('Input.dispatchKeyEvent', { type, ...key }));
      }),
    );
  }

  /** Goes to a line of the open list, and takes it. */
  async pick(name: string): Promise<void> {
    await this.wait(400);
    const { options, marked } = await this.look();
    const lines = options.findIndex((line) => line.startsWith(name)) - marked;
    await this.press(...Array<string>(Math.abs(lines)).fill(lines < 0 ? 'ArrowUp' : 'ArrowDown'), 'Enter');
  }

  async look(): Promise<Screen> {
    await this.wait(20);
    return this.page.evaluate(async () => {
      // Until the page has drawn what the last key did.
      for (let turns = 0; turns < 3; turns++)
        await new Promise((done) => {
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = done;
          port2.postMessage(0);
        });
      const at = document.activeElement;
      const textOf = (place: string) => document.querySelector<HTMLElement>(place)?.innerText ?? '';
      const options = [...document.querySelectorAll<HTMLElement>('[role=option]')];
      const rows = [...document.querySelectorAll<HTMLElement>('[data-row]')];
      const row = at?.closest('[data-row]') ?? rows.find((one) => getComputedStyle(one).boxShadow !== 'none');
      const boxOf = (label: string) =>
        row?.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)?.value ?? '';
      const label = at instanceof HTMLInputElement ? at.labels?.[0]?.innerText : undefined;
      return {
        cursor: at?.getAttribute('aria-label') ?? label ?? (at instanceof HTMLElement ? at.innerText : ''),
        row: row ? { item: boxOf('Item'), qty: boxOf('Qty'), price: boxOf('Price/Unit') } : undefined,
        dialog: textOf('[aria-modal=true]'),
        fault: textOf('[role=alert]:not(:has(button))'),
        options: options.map(({ innerText }) => innerText),
        marked: options.findIndex(({ ariaSelected }) => ariaSelected === 'true'),
        isEmpty: rows.every((one) => !one.querySelector<HTMLInputElement>('input[aria-label="Item"]')?.value),
      };
    });
  }

  /** Goes to the search box, as who has just been elsewhere does. */
  async goToSearch(): Promise<void> {
    if ((await this.look()).cursor !== SEARCH_BOX) await this.press('Control+f');
  }

  /** Goes to the quantity of the nearest item that is wanted, and answers what stands there. */
  async goToRow(isWanted: (row: NonNullable<Screen['row']>) => boolean): Promise<NonNullable<Screen['row']>> {
    await this.goToSearch();
    for (let steps = 0; steps < 12; steps++) {
      await this.press('ArrowUp');
      const { row } = await this.look();
      if (row && isWanted(row)) return row;
    }
    throw new Error('The cashier finds no such row');
  }

  /** Goes to the quantity of the empty row. */
  async goToEmptyRow(): Promise<void> {
    await this.goToSearch();
    await this.press('ArrowUp');
    for (let steps = 0; steps < 60; steps++) {
      const { row, cursor } = await this.look();
      if (row?.item === '' && cursor === 'Qty') return;
      await this.press('Tab');
    }
    throw new Error('The cashier finds no empty row');
  }
}

/** The same numbers for the same seed. */
export function seeded(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
