import type { MessagingSignIn } from '#im/data/MessagingSignIn.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'

/** Calls back when the way to the relay may be open again, until the sign-in ends. */
export function onlineAgain(
  { ctl, isCurrent }: Pick<MessagingSignIn, 'ctl' | 'isCurrent'>,
  hear: () => void,
) {
  let wasOnline = true
  const stop = ctl.onImStatus((status) => {
    const isOnline = isLinked(status)
    if (isOnline && !wasOnline) heard()
    wasOnline = isOnline
  })
  function heard() {
    if (isCurrent()) return hear()
    stop()
    window.removeEventListener('online', heard)
  }
  window.addEventListener('online', heard)
}
