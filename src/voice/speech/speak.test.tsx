/*
 * Clicks the read-aloud button in a real browser page and follows a message from the press to the
 * end of its sound. The relay is replaced by a spy on fetch, and playback by a mock that keeps
 * sounds going until a test lets them end. Both are shared by the tests, so each test sets its own
 * answer before it presses the button.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { playEndlessly } from '#media/testPlay.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { installDoubleTapGuard } from '#ui/gestures/doubleTaps.ts'
import { Speak } from './Speak.tsx'
import { bindReadAloud, forgetReadAloud } from './speaker.ts'

agreeToAi()

/** An MP3 without a sound, of half a second. */
const speech = () => {
  const frame = new Uint8Array(104)
  frame.set([0xff, 0xfb, 0x10, 0xc4])
  return new Blob(Array.from({ length: 20 }, () => frame))
}
const account = {
  httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
  ttsVoice: 'warm',
  ttsPlaybackRate: 1,
  // SpeechClips turns to this when the relay offers no stream; it gives an address, not the sound
  // itself.
  synthesizeSpeech: async () => URL.createObjectURL(speech()),
  changes: { subscribe: () => () => {} },
}
const request = vi.spyOn(globalThis, 'fetch')
const play = playEndlessly()
// Stops what is being read and drops remembered clips, so that no test hears speech kept from an
// earlier one.
beforeEach(forgetReadAloud)

async function heardToTheEnd() {
  await expect.element(page.getByRole('button', { name: '停止朗读' })).toBeVisible()
  // The contexts are the media elements that play was called on. They loop until this line, so the
  // stop button can't vanish before it has been seen; afterwards they run out and the idle button
  // returns.
  for (const sound of play.mock.contexts as HTMLMediaElement[]) sound.loop = false
  await expect.element(page.getByTitle('朗读', { exact: true })).toBeVisible()
}

test('a message is read while it comes in, in the chosen voice', async () => {
  bindReadAloud(account)
  request.mockImplementation(async () => new Response(speech()))
  await render(
    <>
      <Speak text="你好" />
      <Speak text="👍" />
    </>,
  )
  // The thumbs-up cleans to an empty text, so only the first message gets a button.
  expect(page.getByRole('button').elements()).toHaveLength(1)
  await page.getByRole('button', { name: '朗读' }).click()
  await heardToTheEnd()
  // The spy keeps its calls across tests, so index 0 is the request of this test only because it
  // runs first.
  const [url, { body } = {}] = request.mock.calls[0]!
  expect([url, body]).toEqual([
    'https://relay.example.org/v1/audio/speech/stream',
    JSON.stringify({ text: '你好', voice: 'warm' }),
  ])
})

test('whoever taps twice hears it, too', async () => {
  const endGuard = installDoubleTapGuard()
  bindReadAloud(account)
  request.mockImplementation(async () => new Response(speech()))
  await render(<Speak text="早上好" />)
  await page.getByRole('button', { name: '朗读' }).dblClick()
  await heardToTheEnd()
  endGuard()
})

test('what went wrong is said, and the next press tries again', async () => {
  // A relay that once couldn’t stream isn’t asked to again.
  const base = `https://${crypto.randomUUID()}.example.org`
  bindReadAloud({ ...account, httpAuth: () => ({ base, token: 't' }) })
  request.mockImplementation(async () => Response.json({}, { status: 500 }))
  await render(<Speak text="再见" />)
  const button = page.getByRole('button', { name: '朗读' })
  await button.click()
  await expect.element(page.getByRole('status')).toHaveTextContent('语音合成失败(HTTP 500)')
  // A 404 carries no sound, so what is heard next has to come from synthesizeSpeech.
  request.mockImplementation(async () => new Response(null, { status: 404 }))
  await button.click()
  await heardToTheEnd()
})
