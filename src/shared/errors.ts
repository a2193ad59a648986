/** What something that was thrown says, in its own words. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
