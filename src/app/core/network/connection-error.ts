import { UnansweredError, isTransientError } from './retry-until-answered';

/** Of the program. Every browser has words of its own for it. */
export const isModuleLoadError = (error: unknown): boolean =>
  error instanceof TypeError && error.message.includes('module');

/** Whether something only didn't come, and will another time. Else the program itself has failed. */
export const isConnectionError = (error: unknown): boolean =>
  isModuleLoadError(error) || isTransientError(error) || error instanceof UnansweredError;
