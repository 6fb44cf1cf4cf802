/** The user doesn't want a message to leave, or it has to go elsewhere. */
export class MayNotLeave extends Error {}
