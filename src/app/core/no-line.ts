import { UnansweredError, isPassing } from './until-answered';

/** Of the program. Every browser has words of its own for it. */
export const isFileMissing = (error: unknown): boolean =>
  error instanceof TypeError && error.message.includes('module');

/** Whether something only didn't come, and will another time. Else the program itself has failed. */
export const isForLackOfLine = (error: unknown): boolean =>
  isFileMissing(error) || isPassing(error) || error instanceof UnansweredError;
