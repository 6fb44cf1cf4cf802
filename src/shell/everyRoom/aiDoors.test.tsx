/*
 * Opens each entry of aiDoors and peopleDoors with a faked consent prompt. The former may let
 * nothing through until the prompt is answered with yes, and the latter mustn't ask at all. The
 * prompt says no unless a test queues a yes, and the consent store is emptied before each test, so
 * no agreement carries over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { aiConsentStore, registerConsentPrompt } from '#shared/account/aiConsent.ts'
import { autoReadFlag } from '#shared/voice/readAloud.ts'
import { aiDoors, heldButton, peopleDoors, reader } from './testAiDoors.tsx'

setLocale('zh')

const ask = vi.fn<() => Promise<boolean>>()
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(async () => {
  ask.mockReset().mockResolvedValue(false)
  registerConsentPrompt(ask)
  await aiConsentStore.withdraw()
  aiConsentStore.reset()
})
afterEach(() => autoReadFlag.set(false))

test.each(Object.entries(aiDoors))('%s opens only to who agrees to the use of AI', async (_, open) => {
  const { count, kept = () => {}, send } = await open()
  const written = kept()
  await send()
  await expect.poll(() => ask.mock.calls.length).toBe(1)
  // Gives anything that would still go out after the refusal a turn of the event loop to show up.
  await settled()
  expect([count(), kept()]).toEqual([0, written])

  aiConsentStore.reset()
  ask.mockResolvedValueOnce(true)
  void send()
  await expect.poll(count).toBe(1)
  expect(ask).toHaveBeenCalledTimes(2)
})

test.each(Object.entries(peopleDoors))('%s asks nothing', async (_, open) => {
  const { count, send } = await open()
  void send()
  await expect.poll(count).toBe(1)
  expect(ask).not.toHaveBeenCalled()
})

test('a button that was held for the interpreter begins nothing after the question', async () => {
  const { count, hold } = await heldButton()
  ask.mockResolvedValueOnce(true)
  hold()
  await expect.poll(() => aiConsentStore.snapshot().accepted).toBe(true)
  await settled()
  expect(count()).toBe(0)
  hold()
  // Only the second hold counts, and it needs no new question: the first was used up by asking.
  expect([count(), ask.mock.calls.length]).toEqual([1, 1])
})

test('what is read by itself waits for the agreement and asks nothing', async () => {
  autoReadFlag.set(true)
  const { count, reader: aloud } = reader()
  aloud.readNew('你好', 'ai')
  expect([count(), ask.mock.calls.length]).toEqual([0, 0])
  await aiConsentStore.agree('settings')
  aloud.readNew('你好', 'ai')
  expect(count()).toBe(1)
})
