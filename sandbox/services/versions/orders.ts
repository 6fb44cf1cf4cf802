/*
 * Lets an order replace the Android release that the version endpoint reports.
 */
import { type Orders, order } from '../../core/order.ts'
import { anyText, flag, object, optional, text } from '../../core/shape.ts'
import { appReleaseOf } from './state.ts'

export const versionOrders: Orders = {
  /** Brings out a new version of the app for Android. */
  'app-release': order(
    object({ version: text, force: optional(flag), notes: optional(anyText) }),
    (release, world) => {
      // Changes the shared object in place. The defaults come before the release, so a forced
      // 9.1.0 followed by a release without force is no longer forced.
      Object.assign(appReleaseOf(world), { force: false, notes: '', ...release })
    },
    {
      'A new version of the app': { version: '9.0.0', notes: 'Faster, calmer, kinder.' },
      'One that everybody needs': { version: '9.1.0', force: true },
    },
  ),
}
