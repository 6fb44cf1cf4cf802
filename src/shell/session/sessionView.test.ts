/*
 * Runs a table of states through `sessionView`: each row has a name, a status, the facts that
 * differ from `none`, and the expected view as text. The text is the values of the view joined by
 * spaces, so `{ kind: 'app', banner: 'offline' }` reads 'app offline'. The order of the properties
 * therefore matters, with `kind` first.
 */
import { expect, test } from 'vitest'
import { type SessionFacts, type SessionStatus, sessionView } from './sessionView.ts'

/**
 * A first start with nothing stored; a row names only what differs from it.
 */
const none = {
  remembered: false,
  wasOnline: false,
  showSignIn: false,
  isRenewing: false,
  outage: false,
  isIos: false,
}
/**
 * Renewing skips the branch for 'disconnected', so these rows are decided by `wasOnline` and
 * `outage`: online before and no outage gives the bare app, otherwise the banner says
 * 'connecting'.
 */
const renewing = { remembered: true, isRenewing: true }

// In 'sign-in false' the second word is `denied`. The row for 'pending' sets `outage` to show that
// a linked status wins over it.
test.each<[string, SessionStatus, Partial<SessionFacts>, string]>([
  ['refused by a computer', 'denied', { wasOnline: true }, 'sign-in true'],
  ['nothing stored', 'disconnected', {}, 'sign-in false'],
  ['restoring failed', 'disconnected', { remembered: true, showSignIn: true }, 'sign-in false'],
  ['restoring', 'disconnected', { remembered: true }, 'notice restoring'],
  ['restoring on iOS', 'disconnected', { remembered: true, isIos: true }, 'app connecting'],
  [
    'restoring on iOS after a sign-out',
    'disconnected',
    { remembered: true, isIos: true, wasOnline: true },
    'notice restoring',
  ],
  ['signing in again by itself', 'disconnected', { ...renewing, wasOnline: true }, 'app'],
  [
    'signing in again for long',
    'disconnected',
    { ...renewing, wasOnline: true, outage: true },
    'app connecting',
  ],
  ['signing in again right after the start', 'disconnected', renewing, 'app connecting'],
  ['the first connection', 'connecting', {}, 'notice connecting'],
  ['the first connection, restored', 'connecting', { remembered: true }, 'app connecting'],
  ['reconnecting, just now', 'connecting', { wasOnline: true }, 'app'],
  ['reconnecting for long', 'connecting', { wasOnline: true, outage: true }, 'app connecting'],
  ['the first connection failed', 'offline', {}, 'notice lost'],
  ['the first connection failed, restored', 'offline', { remembered: true }, 'app offline'],
  ['the link is gone, just now', 'offline', { wasOnline: true }, 'app'],
  ['the link is gone for long', 'offline', { wasOnline: true, outage: true }, 'app offline'],
  ['waiting for a computer', 'pending', { outage: true }, 'app'],
  ['online', 'online', {}, 'app'],
])('%s', (_, status, facts, view) =>
  expect(Object.values(sessionView({ ...none, ...facts, status })).join(' ')).toBe(view),
)
