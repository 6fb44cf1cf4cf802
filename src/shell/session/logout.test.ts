/*
 * Checks the order and the reach of a sign-out. The mocked plugins, the notes and `fetch` append
 * to one `log`, and a map plays `localStorage`, so a test can compare the sequence of effects with
 * what is still stored afterwards. `storedSession` and `keyValue` are the real ones, which is why
 * `beforeEach` empties the map and signs mia in again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { storedSession } from '#account/storedSession.ts'
import { keyValue } from '#platform/keyValue.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import { leaveDeletedAccount, logout } from './logout.ts'

/**
 * Hoisted, so that `localStorage` is already replaced when the imported modules are evaluated.
 */
const { entries, log } = vi.hoisted(() => {
  const entries = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => void entries.set(key, value),
    removeItem: (key: string) => void entries.delete(key),
    key: (at: number) => [...entries.keys()][at] ?? null,
    get length() {
      return entries.size
    },
  })
  return { entries, log: [] as string[] }
})

vi.mock('#platform/plugins/backgroundService.ts', () => ({
  cancelAllNotifications: () => log.push('notifications gone'),
  setAppBadge: async (count: number) => log.push(`badge ${count}`),
  stopBackgroundService: async () => log.push('service stopped'),
}))
// Removing delivered pushes leaves no entry in the log, so its place in the order isn't checked.
vi.mock('#platform/plugins/pushNotifications.ts', () => ({
  refusePushes: async () => log.push('pushes refused'),
  removeDeliveredPushes: async () => {},
}))
vi.mock('./forgetAccount.ts', () => ({
  signOutNotes: {
    forget: (note: object) => log.push(`forget ${JSON.stringify(note)}`),
    add: (note: object) => log.push(`note ${JSON.stringify(note)}`),
  },
}))

/**
 * Has just the four members that `logout` needs. After `close`, `httpAuth` answers null, as it
 * does once nobody is signed in.
 */
function signedIn() {
  let auth: { base: string; token: string } | null = { base: 'https://relay', token: 't1' }
  const generation = signOutGeneration()
  return {
    account: 'acct-1',
    username: 'mia',
    httpAuth: () => auth,
    close() {
      // Records what had already happened when the link closed: '1 up' means that the generation
      // ended before, 'no tab' that the last tab was removed before.
      log.push(
        `closed, ${signOutGeneration() - generation} up, ${entries.has('tovra.lastTab') ? 'tab' : 'no tab'}`,
      )
      auth = null
    },
  }
}

beforeEach(() => {
  log.length = 0
  entries.clear()
  // Logs the request and then fails it, so the sign-outs here have to finish without the relay.
  vi.stubGlobal('fetch', async (url: string, { method, headers }: { method: string; headers: object }) => {
    log.push([method, url, ...Object.values(headers)].join(' '))
    throw new TypeError('offline')
  })
  keyValue.set('tovra.lastTab', 'me')
  keyValue.set('tovra.hosts', '{}')
  Object.assign(storedSession, { user: 'mia', remember: true, password: 'pw', token: 't1', e2eKey: 'k' })
})

const mia = { account: 'acct-1', username: 'mia' }
const here = ['badge 0', 'notifications gone', 'pushes refused', 'service stopped', 'closed, 1 up, no tab']
const told = 'POST https://relay/logout Bearer t1'
const stored = () => {
  const { user, remember, rememberPasswordChecked, password, token, e2eKey } = storedSession
  return [user, remember, rememberPasswordChecked, password, token, e2eKey]
}

test.each([
  ['signing out', false, [told, ...here]],
  ['a sign-in that the relay has ended itself', true, here],
])('%s ends everything here, in this order, whatever the relay says', (_, keepServer, steps) => {
  logout(signedIn(), keepServer)
  const note = { account: 'acct-1', username: 'mia', isDeleted: false, isByRelay: keepServer }
  expect(log).toEqual([...steps, `forget ${JSON.stringify(note)}`])
  // `remember` was on, so the name and the password outlast the sign-out; the token and the key
  // don't.
  expect(stored()).toEqual(['mia', false, true, 'pw', undefined, undefined])
  // The hosts and the last tab from `beforeEach` are gone.
  expect(keyValue.keys().sort()).toEqual(['tovra.rememberPw', 'tovra.user'])
})

test('a password that isn’t to be remembered goes with the sign-out', () => {
  storedSession.remember = false
  logout(signedIn())
  expect(stored()).toEqual(['mia', false, false, undefined, undefined, undefined])
})

test('whoever has signed in in another window since stays remembered', () => {
  // Writes the name straight into the store, as another window would, while `storedSession` here
  // was filled for mia.
  keyValue.set('tovra.user', 'leo')
  logout(signedIn())
  expect(storedSession.rememberedSignInExists).toBe(false)
  // Putting the name back makes the other values readable again, which shows that the sign-out had
  // left the flag, password, token and key alone.
  keyValue.set('tovra.user', 'mia')
  expect(stored()).toEqual(['mia', true, true, 'pw', 't1', 'k'])
})

test('a second sign-out asks nothing of the relay', () => {
  const ctl = signedIn()
  logout(ctl)
  log.length = 0
  logout(ctl)
  // The first sign-out closed the controller, so there is no token to end and the log starts with
  // the badge.
  expect(log[0]).toBe('badge 0')
})

test('an account that was deleted leaves neither name nor password, and the page starts anew', () => {
  // The reload has to come last: the note must be kept before the page goes, because the next
  // start does the forgetting from it.
  leaveDeletedAccount(signedIn(), { ...mia, isStillSignedIn: true }, () => log.push('reload'))
  expect(log).toEqual([
    ...here,
    'note {"account":"acct-1","username":"mia","isDeleted":true,"isByRelay":false}',
    'reload',
  ])
  // Unlike a plain sign-out, this drops the name and the password although `remember` was on.
  expect(stored()).toEqual([undefined, false, false, undefined, undefined, undefined])
  expect(keyValue.keys()).toEqual([])
})

test('whoever signed in before a deletion was confirmed stays, with all that is theirs', () => {
  const ctl = signedIn()
  leaveDeletedAccount(ctl, { account: 'acct-0', username: 'leo', isStillSignedIn: false }, () =>
    log.push('reload'),
  )
  // `isStillSignedIn: false` returns before the session is touched, so neither a close nor a
  // reload is logged, and the note names leo, not mia.
  expect(log).toEqual([
    'forget {"account":"acct-0","username":"leo","isDeleted":true,"isByRelay":false,"isLate":true}',
  ])
  expect(stored()).toEqual(['mia', true, true, 'pw', 't1', 'k'])
  expect(ctl.httpAuth()).not.toBeNull()
})
