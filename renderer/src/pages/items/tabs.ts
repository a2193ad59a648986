/**
 * Holds the texts of the page's tabs and derives the type of a tab's key from the same table, so
 * the two cannot drift apart. The guards narrow an unknown value to a key, and a key to the two
 * tabs that list items.
 */
export const TABS = {
  products: { label: 'Products', addLabel: 'Add Item', placeholder: 'Search items…' },
  services: { label: 'Services', addLabel: 'Add Service', placeholder: 'Search services…' },
  category: { label: 'Categories', addLabel: 'Add Category', placeholder: 'Search categories…' },
  units: { label: 'Units', addLabel: 'Add Unit', placeholder: 'Search units…' },
  brands: { label: 'Brands', addLabel: 'Add Brand', placeholder: 'Search brands…' },
} as const;

export type TabKey = keyof typeof TABS;

export const isTabKey = (key: unknown): key is TabKey => typeof key === 'string' && key in TABS;
export const isItemTab = (tab: TabKey): tab is 'products' | 'services' => tab === 'products' || tab === 'services';
