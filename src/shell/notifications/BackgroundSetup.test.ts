/*
 * Checks what `BackgroundSetup` hands to `configureBackgroundService`, which the spy `told`
 * replaces. One setup goes through all steps in order, and each expectation reads the last call
 * only.
 */
import { expect, test, vi } from 'vitest'
import { BackgroundSetup } from './BackgroundSetup.ts'

/**
 * Hoisted, because `vi.mock` runs before the imports and its factory needs the spy.
 */
const told = vi.hoisted(() => vi.fn())
vi.mock('#platform/plugins/backgroundService.ts', () => ({ configureBackgroundService: told }))

const session = (username: string) => ({
  account: '',
  username,
  backgroundSocketUrl: () => `wss://relay/?${username}`,
  backgroundApiAuth: () => ({ api: 'wss://relay', token: username }),
})
const road = (username: string) => [
  `wss://relay/?${username}`,
  { api: 'wss://relay', token: username },
  username,
]

test('the service learns where to connect without any messaging, and keeps one account’s chats from the next', () => {
  const setup = new BackgroundSetup()
  setup.connect(session('mia'))
  expect(told).toHaveBeenLastCalledWith(...road('mia'), [], {}, {})
  const notices = { muted: ['g:1'], labels: { 'g:1': '周会' }, names: { lin: '林' } }
  setup.setNotices(session('mia'), notices)
  // Connecting again as the same account must bring the notices along, not the empty ones.
  setup.connect(session('mia'))
  expect(told).toHaveBeenLastCalledWith(...road('mia'), ['g:1'], { 'g:1': '周会' }, { lin: '林' })
  setup.connect(session('leo'))
  expect(told).toHaveBeenLastCalledWith(...road('leo'), [], {}, {})
})
