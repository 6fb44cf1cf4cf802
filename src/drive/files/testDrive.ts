/*
 * Builds a fixture for drive tests: a relay account whose sign-in is real but watched, and a
 * function that assembles the listing, selection, downloads and actions around it. Requests run
 * through one mock that passes them to the relay unless a test has planned another answer. Change
 * notices come from a local set of listeners, so a test fires them by hand through `push`. Every
 * `open` call shares the sign-in, the store and the additions, while the clock, selection and
 * spies are new each time.
 */
import { vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { type SignedIn, signedInTo } from '#relay/http/SignedIn.ts'
import type { testPhone } from '#relay/testPhone.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { ConfirmOptions } from '#ui/layers/confirmDialog.tsx'
import { Additions } from '../shared/Additions.ts'
import type { DriveUploads } from '../uploads/DriveUploads.ts'
import { SharedPhotos } from '../uploads/SharedPhotos.ts'
import { DriveActions } from './DriveActions.ts'
import { DriveDesk } from './DriveDesk.ts'
import { DriveDownloads } from './DriveDownloads.ts'
import { DriveListing, type DriveSignIn } from './DriveListing.ts'
import { DriveSelection } from './DriveSelection.ts'

type Relay = Pick<ReturnType<typeof testPhone>, 'newAccount' | 'sandbox' | 'signIn'>
type Ask = SignedIn['ask']

/** Somebody with a full drive who is in a group with files, and what their phone asks the relay. */
export async function driveOwner(relay: Relay) {
  const account = relay.newAccount()
  const { conv } = relay.sandbox.control({ action: 'busyDrive', account: account.username }) as {
    conv: string
  }
  const real = signedInTo(await relay.signIn(account))
  const pushes = new Listeners<[{ conv?: string }]>()
  const ask = vi.fn<Ask>(real.ask)
  // Only `ask` and `ctl.onDrive` are shadowed; the rest is still reached through the prototypes,
  // and `real` itself stays unchanged for requests that should go past the mock.
  const signIn: DriveSignIn = Object.assign(Object.create(real), {
    ask,
    ctl: Object.create(real.ctl, { onDrive: { value: pushes.add } }),
  })
  const bring = vi.fn<DriveUploads['bring']>(async () => ({ ok: {} }))
  const store = memoryKeyValue()
  const additions = new Additions()

  const open = (ofGroup?: string) => {
    const clock = new ManualClock()
    const listing = new DriveListing(signIn, { conv: ofGroup, store, clock })
    const selection = new DriveSelection()
    const said = vi.fn<(text: string) => void>()
    const desk = new DriveDesk(clock, said)
    const confirm = vi.fn(async (_: Omit<ConfirmOptions, 'until'>) => true)
    const downloads = new DriveDownloads(signIn, clock)
    const actions = new DriveActions({
      signIn,
      listing,
      selection,
      desk,
      downloads,
      confirm,
      additions,
      photos: new SharedPhotos(signIn, { bring }),
    })
    const names = () => [
      ...listing.snapshot().folders.map(({ name }) => `${name}/`),
      ...listing.files.snapshot().rows.map(({ name }) => name),
    ]
    // The `!` hides a miss: a name that isn't among the loaded rows gives undefined, so the
    // listing has to be loaded first.
    const file = (name: string) => listing.files.snapshot().rows.find((row) => row.name === name)!
    const folder = (name: string) => listing.snapshot().folders.find((row) => row.name === name)!
    return { actions, clock, confirm, desk, file, folder, listing, names, said, selection }
  }

  /** The next request of this kind gets this answer, however often it is done. */
  const answerNext = (method: string, part: string, answer: Answer, { done = 0 } = {}) => {
    ask.mockImplementation(async (asked, path, question) => {
      if (asked !== method || !path.includes(part)) return real.ask(asked, path, question)
      // Put back before the first await, so a request that comes meanwhile already goes to the
      // relay.
      ask.mockImplementation(real.ask)
      // With `done` at 2 the relay carries it out twice and the caller still sees only `answer`;
      // with 0 the relay never hears of it.
      for (let times = 0; times < done; times++) await real.ask(asked, path, question)
      return answer
    })
  }
  const asked = () => ask.mock.calls.map(([method, path]) => `${method} ${path}`)
  return {
    account,
    answerNext,
    ask,
    asked,
    bring,
    conv,
    open,
    push: pushes.tell.bind(pushes),
    real,
    signIn,
    store,
  }
}
