/**
 * Tells the host of an event that helps to improve the program. Nobody waits for it, and it does nothing without a
 * host.
 */
export const analyticsService = {
  track(eventName: string, params?: Record<string, unknown>): void {
    void globalThis.api?.analytics.track(eventName, params).catch(() => undefined);
  },
};
