/** Its message is written for the person who waits. */
export class ToldFailure extends Error {}
