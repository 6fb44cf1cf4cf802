import type { MessagingSignIn } from '#im/data/MessagingSignIn.ts'

/** Calls back when the way to the relay may be open again, until the sign-in ends. */
export function onlineAgain(
  { ctl, isCurrent }: Pick<MessagingSignIn, 'ctl' | 'isCurrent'>,
  hear: () => void,
) {
  let wasOnline = true
  const stop = ctl.onImStatus((status) => {
    const isOnline = status === 'online' || status === 'pending'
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
