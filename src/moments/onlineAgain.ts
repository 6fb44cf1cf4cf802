import type { SignIn } from '#im/data/SignIn.ts'

/** Calls back after each outage of the link to the relay, until the sign-in ends. */
export function onlineAgain({ ctl, isCurrent }: Pick<SignIn, 'ctl' | 'isCurrent'>, hear: () => void) {
  let wasOnline = true
  const stop = ctl.onImStatus((status) => {
    if (!isCurrent()) return stop()
    const isOnline = status === 'online' || status === 'pending'
    if (isOnline && !wasOnline) hear()
    wasOnline = isOnline
  })
}
