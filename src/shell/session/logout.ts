import { knownAccount } from '#account/knownAccount.ts'
import type { DeletedAccount } from '#account/security/accountDeletion.ts'
import { storedSession } from '#account/storedSession.ts'
import { forgetHosts } from '#hosts/list/rememberHosts.ts'
import { keyValue, watchKeyValue } from '#platform/keyValue.ts'
import {
  cancelAllNotifications,
  setAppBadge,
  stopBackgroundService,
} from '#platform/plugins/backgroundService.ts'
import { refusePushes, removeDeliveredPushes } from '#platform/plugins/pushNotifications.ts'
import { endSignIn } from '#relay/http/login.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { watchLink } from '../watch/WatchLink.ts'
import { signOutNotes } from './forgetAccount.ts'
// Fetched with the session: whoever signs out may have no network.
import './forgettingRooms.ts'
import { readSignOutNote } from './SignOutNotes.ts'

type SignedIn = Pick<MultiNodeController, 'account' | 'close' | 'httpAuth' | 'username'>

/**
 * Ends the session on this phone at once, whatever the relay says. `keepServer` leaves the relay out of it,
 * for a sign-in that it has ended itself.
 */
export function logout(ctl: SignedIn, keepServer = false) {
  const former = formerAccount(ctl)
  endSession(ctl, keepServer)
  signOutNotes.forget({ ...former, isDeleted: false, isByRelay: keepServer })
}

/**
 * Leaves an account that was deleted for good. The page starts anew, so that nothing that still runs can write any of
 * it back; the start then forgets all that was kept. Whoever has signed in since the deletion was asked for stays.
 */
export function leaveDeletedAccount(
  ctl: SignedIn,
  { isStillSignedIn, ...former }: DeletedAccount,
  reload = () => location.reload(),
) {
  const note = { ...former, isDeleted: true, isByRelay: false }
  if (!isStillSignedIn) return signOutNotes.forget({ ...note, isLate: true })
  endSession(ctl, true)
  storedSession.forgetEverything()
  signOutNotes.add(note)
  reload()
}

/** Ends the session here when another window of the app has signed the same account out; the answer stops that. */
export function followOtherWindows(ctl: SignedIn, reload = () => location.reload()) {
  return watchKeyValue((key, text) => {
    const note = readSignOutNote(key, text)
    const isOwn = ctl.httpAuth() !== null && note?.username === accountKeyOf(ctl)
    if (!note || !isOwn || note.isByRelay) return
    // What is stored belongs to whoever signed in there since: a new start takes that over.
    if (note.isDeleted || storedSession.remember) return reload()
    endGeneration()
    ctl.close()
    signOutNotes.begin(note)
  })
}

const formerAccount = (ctl: SignedIn) => ({ account: knownAccount(ctl), username: accountKeyOf(ctl) })

function endSession(ctl: SignedIn, keepServer: boolean) {
  endGeneration()
  const auth = ctl.httpAuth()
  if (auth && !keepServer) endSignIn(auth.base, auth.token)
  storedSession.forgetRememberedLogin()
  keyValue.remove('tovra.lastTab')
  void setAppBadge(0)
  cancelAllNotifications()
  void refusePushes()
  void removeDeliveredPushes(() => true)
  void stopBackgroundService()
  ctl.close()
  forgetHosts()
  void watchLink.clearWatchAuth()
}
