/** What the server refuses, or the person has to mend. Its message is written for them, and it isn't logged. */
export class UserFacingError extends Error {}
