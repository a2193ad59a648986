/** A call to the cloud service that failed. Its message is a sentence for the user. */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    message: string,
    /** The HTTP status; 0 when there was no answer. */
    readonly status: number,
    /** The service's answer, if it could be read. Messages for the boxes of a form are in its `errors`. */
    readonly payload: unknown = null,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** The call may or may not have reached the service. */
export class NoAnswer extends ApiError {
  constructor(message: string, options?: ErrorOptions) {
    super(message, 0, null, options);
  }
}

/** What brings a service back that gives no answer. At `http:` it runs on this computer, or `ssh` leads there. */
export const wayTo = (address: string): string =>
  address.startsWith('http:')
    ? 'Check that “npm run cloud” runs on its computer, and “ssh” here if that is another one.'
    : 'Check the internet connection and try again.';

/** `way` is a sentence that says what brings it back. */
export const unreached = (way: string): string => `The TAVO service can't be reached. ${way}`;
export const tooSlow = (way: string): string => `The TAVO service takes too long to answer. ${way}`;
