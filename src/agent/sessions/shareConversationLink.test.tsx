/*
 * Takes the sharing of a link through what a browser may do: share it, be cancelled, refuse, or
 * have no means at all. Each case sets those means first, then compares the outcome and how often
 * the copied callback ran.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { shareConversationLink } from './shareConversationLink.ts'

setLocale('zh')
const url = 'https://share.example.org/s1'
const place = { sessionId: 's1', world: 'code' as const }

afterEach(() => vi.restoreAllMocks())

function browser({ share, write }: { share?: () => Promise<void>; write?: () => Promise<void> }) {
  // Without a share function the property holds undefined, so calling it throws and the link goes
  // on to the clipboard.
  Object.defineProperty(navigator, 'share', { configurable: true, value: share })
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(write ?? (async () => {}))
  // The older copy command fails too, so a refused writeText leaves no way to copy.
  vi.spyOn(document, 'execCommand').mockReturnValue(false)
}

async function shared(reply: unknown = { url }) {
  const copied = vi.fn()
  const ctl = { ...testReach().ctl, command: async () => reply }
  // A rejection becomes its message, so one table can hold both successes and failures.
  const outcome = shareConversationLink(ctl, place, 'pc', copied).then(
    () => 'done',
    (error) => error.message,
  )
  return { outcome: await outcome, copies: copied.mock.calls.length }
}

/**
 * Rejects when called, not while the table is built.
 */
const refuse = (name: string) => () => Promise.reject(new DOMException('no', name))

test.each([
  ['the browser shares it', { share: async () => {} }, { outcome: 'done', copies: 0 }],
  ['the user thinks better of it', { share: refuse('AbortError') }, { outcome: 'done', copies: 0 }],
  ['the browser refuses: it is copied', { share: refuse('NotAllowedError') }, { outcome: 'done', copies: 1 }],
  ['without a way to share it is copied', {}, { outcome: 'done', copies: 1 }],
  ['nothing works: the link is told', { write: refuse('NotAllowedError') }, { outcome: url, copies: 0 }],
])('%s', async (_, means, expected) => {
  browser(means)
  expect(await shared()).toEqual(expected)
})

test('an answer without a link is a failure', async () => {
  browser({})
  expect(await shared({})).toEqual({ outcome: '无法完成分享，请稍后重试', copies: 0 })
})
