let pageZoomNow = 1;

/** How much larger than written the page shows. Boxes are measured on the screen, and placed in the page's own pixels. */
export const pageZoom = (): number => pageZoomNow;

export function setPageZoom(zoom: number): void {
  pageZoomNow = zoom;
  const { style } = document.documentElement;
  style.zoom = String(zoom);
  style.setProperty('--page-zoom', String(zoom));
  // Whoever follows the window's size gets to know it in the page's own pixels, which have just changed.
  dispatchEvent(new Event('resize'));
}

/** The height of the window in the page's own pixels. Plain `vh` would grow with the zoom, past the window. */
export const WINDOW_HEIGHT = '100vh / var(--page-zoom, 1)';
