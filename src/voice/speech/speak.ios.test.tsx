/*
 * Runs the read-aloud store against a pretended iPhone and checks which calls reach its speech
 * plugin. Text goes in through readAloud, the stubbed fetch answers each request with the same
 * short sound, and the recorded phone calls show what was handed over. The one test keeps its
 * phone and its binding throughout, so its later steps build on the earlier ones.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { playEndlessly } from '#media/testPlay.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

agreeToAi()

const phone = playPhone('ios')
/**
 * Imported only now, because speaker.ts looks for the plugin while it loads: the pretended phone
 * must already be in place.
 */
const { bindReadAloud, readAloud, readAloudStore, stopReadAloud } = await import('./speaker.ts')

const speech = () => {
  const frame = new Uint8Array(104)
  frame.set([0xff, 0xfb, 0x10, 0xc4])
  return new Blob(Array.from({ length: 20 }, () => frame))
}

afterEach(() => vi.restoreAllMocks())

test('an iPhone fetches and plays the pieces itself', async () => {
  phone.calls.length = 0
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(speech()))
  bindReadAloud({
    httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
    ttsVoice: undefined,
    ttsPlaybackRate: 1.3,
    synthesizeSpeech: async () => '',
    changes: { subscribe: () => () => {} },
  })
  const calls = () =>
    phone.calls.flatMap(({ plugin, method }) => (plugin === 'SpeechStreamPlayer' ? [method] : []))

  const states: unknown[] = []
  readAloudStore.subscribe(() => states.push(readAloudStore.snapshot().current?.state))
  // Each sentence has 151 characters and the limit with a plugin is 160, so two pieces and two
  // appends are expected.
  await readAloud(`${'一'.repeat(150)}。${'二'.repeat(150)}。`)
  expect(states).toContain('playing')
  expect(calls().filter((method) => method !== 'addListener')).toEqual(['append', 'append', 'finish'])
  expect(phone.calls.find(({ method }) => method === 'append')?.request).toMatchObject({ seq: 0, rate: 1.3 })

  const endless = playEndlessly()
  const interrupted = readAloud(`${'三'.repeat(150)}。四`)
  await expect.poll(() => readAloudStore.snapshot().current?.state).toBe('playing')
  endless.mockRestore()
  // The new text breaks off the endless one, whose promise must still resolve, or Promise.all
  // would reject.
  await Promise.all([interrupted, readAloud('五')])

  playEndlessly()
  void readAloud('六')
  await expect.poll(() => readAloudStore.snapshot().current?.state).toBe('playing')
  stopReadAloud()
  await expect.poll(() => calls().at(-1)).toBe('stop')
})
