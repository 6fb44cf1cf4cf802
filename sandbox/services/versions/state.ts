import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

/** The newest release of the program on computers. */
export const newestVersion = '3.2.1'

/** The newest release of the app on Android. */
export const appReleaseOf = stateOf((_: World) => ({ version: '0.1.0', force: false, notes: '' }))
