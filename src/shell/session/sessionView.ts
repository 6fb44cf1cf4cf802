import { isLinked } from '#relay/socket/RelayConnection.ts'
export type SessionStatus = 'disconnected' | 'connecting' | 'pending' | 'online' | 'offline' | 'denied'

export interface SessionFacts {
  status: SessionStatus
  /** A sign-in is stored that the next start restores. */
  remembered: boolean
  wasOnline: boolean
  /** A sign-in was refused, or nothing happened for too long. */
  showSignIn: boolean
  /** The relay has ended the session, and the app signs in again by itself: what is open stays. */
  isRenewing: boolean
  /** The link has been down for a while. */
  outage: boolean
  isIos: boolean
}

export type SessionView =
  | { kind: 'sign-in'; denied: boolean }
  | { kind: 'notice'; notice: 'restoring' | 'connecting' | 'lost' }
  | { kind: 'app'; banner?: 'connecting' | 'offline' }

/** What the user sees of the session. */
export function sessionView(facts: SessionFacts): SessionView {
  const { status, remembered, wasOnline, showSignIn, isRenewing, outage, isIos } = facts
  if (status === 'denied') return { kind: 'sign-in', denied: true }
  if (status === 'disconnected' && !isRenewing) {
    if (showSignIn || !remembered) return { kind: 'sign-in', denied: false }
    // iOS shows the stored content at once; elsewhere the restore is quick enough to wait for.
    return isIos && !wasOnline
      ? { kind: 'app', banner: 'connecting' }
      : { kind: 'notice', notice: 'restoring' }
  }
  if (isLinked(status)) return { kind: 'app' }
  if (wasOnline && !outage) return { kind: 'app' }
  if (!wasOnline && !remembered)
    return { kind: 'notice', notice: status === 'connecting' ? 'connecting' : 'lost' }
  return { kind: 'app', banner: status === 'offline' ? 'offline' : 'connecting' }
}
