import type { Organisation } from '../Organisation.ts'

/** Those that the user leaves or ends: the answer to that is told, and the office needn't say that they are gone. */
export const ownDepartures = new WeakSet<Organisation>()
