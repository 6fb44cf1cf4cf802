import { forgetForwardRecents } from './picker/recents.ts'

/** Forgets to whom something was forwarded. */
export const forgetForwards = () => forgetForwardRecents()
