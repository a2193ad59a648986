/** How much larger than written the page shows. Boxes are measured on the screen, and placed in the page's own pixels. */
export const pageZoom = (): number => Number(getComputedStyle(document.documentElement).zoom) || 1;

export function setPageZoom(zoom: number): void {
  const { style } = document.documentElement;
  style.zoom = String(zoom);
  style.setProperty('--page-zoom', String(zoom));
}

/** The height of the window in the page's own pixels. Plain `vh` would grow with the zoom, past the window. */
export const WINDOW_HEIGHT = '100vh / var(--page-zoom, 1)';
