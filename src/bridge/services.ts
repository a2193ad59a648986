/**
 * Services that pages call over HTTP, but that refuse pages of another origin. So the host forwards these calls from
 * its own address. It forwards no others.
 */
export const SERVICES = {
  /** The cloud service of the shop's account. */
  cloud: '/service/cloud',
  /** The tax authorities' programs on the shop's own computer. */
  fiscal: '/service/fiscal',
  salesTax: '/service/sales-tax',
} as const;

export type ServiceName = keyof typeof SERVICES;

/** Marks an answer that came from the host because the service itself gave none. */
export const UNREACHED_HEADER = 'x-service-unreached';
