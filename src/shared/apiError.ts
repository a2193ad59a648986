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

export const UNREACHED = "The TAVO service can't be reached. Check the internet connection and try again.";
export const TOO_SLOW = 'The TAVO service takes too long to answer. Check the internet connection and try again.';
