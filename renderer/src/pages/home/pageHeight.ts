import { TOPBAR_HEIGHT, WINDOW_HEIGHT } from '#kit';

/** The space that the shell keeps free above and below a page. */
const SHELL_INSET = 16;

/** The height of what the window shows of a page. */
export const PAGE_HEIGHT = `calc(${WINDOW_HEIGHT} - ${TOPBAR_HEIGHT + 2 * SHELL_INSET}px)`;

/** Keeps a pane of that height in its place while the page beside it scrolls. */
export const PINNED = { position: 'sticky', top: 0, height: PAGE_HEIGHT } as const;
