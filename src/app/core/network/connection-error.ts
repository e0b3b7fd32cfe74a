import { UnansweredError, isTransientError } from './retry-until-answered';

/** Whether a lazily loaded file of the app couldn't be fetched. This error has no code, and each browser words it differently. */
export const isModuleLoadError = (error: unknown): boolean =>
  error instanceof TypeError && error.message.includes('module');

/** Whether the connection has caused an error, so that a retry can succeed. Any other error is a fault in the app. */
export const isConnectionError = (error: unknown): boolean =>
  isModuleLoadError(error) || isTransientError(error) || error instanceof UnansweredError;
