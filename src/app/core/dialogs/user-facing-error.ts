/**
 * An error whose message is written for the user: the server has refused something, or the user has to correct it. It isn't
 * logged.
 */
export class UserFacingError extends Error {}
