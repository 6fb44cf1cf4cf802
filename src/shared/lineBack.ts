import { Listeners } from './Listeners.ts'

/** Tells that the relay may be reached again, for whoever has no controller at hand. */
export const lineBack = new Listeners()
