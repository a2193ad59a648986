/** How much larger than written the page shows. Boxes are measured on the screen, and placed in the page's own pixels. */
export const pageZoom = (): number => Number(getComputedStyle(document.documentElement).zoom) || 1;
