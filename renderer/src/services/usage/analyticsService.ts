/** Sends usage events to the host, without waiting for an answer. Without a host it does nothing. */
export const analyticsService = {
  track(eventName: string, params?: Record<string, unknown>): void {
    void globalThis.api?.analytics.track(eventName, params).catch(() => undefined);
  },
};
