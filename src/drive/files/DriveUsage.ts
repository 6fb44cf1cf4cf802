/*
 * Shows the quota that was saved last, then keeps it fresh while somebody listens. A load starts
 * with the first listener, and again when the relay becomes known, the link is restored or the own
 * drive changes. What it brings goes to the listeners first and then into the store, where the
 * next instance starts from it.
 */
import { systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { readDriveQuota, removeDriveCopies, saveDriveQuota } from './driveCopies.ts'
import { type DriveQuota, readDriveQuota as readQuota } from './records.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onDrive' | 'onLinkRestored' | 'username'>

/** How full the user's own drive is, for whoever shows no more of it. */
export class DriveUsage extends Store<{ quota?: DriveQuota }> {
  constructor(
    private readonly signIn: SignedIn<Ctl>,
    private readonly store: KeyValueStore = keyValue,
  ) {
    // Works on the parameters, since `this` can't be used before `super()`.
    const quota = readDriveQuota(store, signIn.me)
    super({ ...(quota && { quota }) })
  }

  protected override whileHeard() {
    const { ctl, onRelayKnown } = this.signIn
    const load = calmly(systemClock, this.#load)
    // News of a group carry its `conv` and are passed over.
    const stops = [onRelayKnown(load), ctl.onLinkRestored(load), ctl.onDrive(({ conv }) => !conv && load())]
    load()
    return () => {
      for (const stop of stops) stop()
    }
  }

  #load = async () => {
    const { ask, me } = this.signIn
    const answer = await ask('GET', '/app/drive/quota', { as: 'oa' })
    // A failed or unreadable answer leaves the last known quota in sight and in the store.
    const quota = readQuota(answer?.ok)
    if (!quota) return
    this.change({ quota })
    saveDriveQuota(this.store, me, quota)
  }
}

export const driveUsageFor = perSignIn((_: Ctl, _account, signIn) => new DriveUsage(signIn))

export const forgetDriveCopies = (names: { account: string; username: string }) =>
  removeDriveCopies(keyValue, accountKeyOf(names))
