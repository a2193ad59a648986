/**
 * Where the checkout has room for all its regions at once. The item table then takes the height that is left and
 * scrolls its own rows, so that the money stays in sight. With less room the regions scroll as one page.
 */
export const ROOMY = '@container (min-width: 900px) and (min-height: 460px)';
