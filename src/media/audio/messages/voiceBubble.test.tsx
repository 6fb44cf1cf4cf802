/*
 * Renders the voice and file bubbles in a real browser, with recordings built in memory and fetch
 * replaced where requests are counted or held back. A recording reaches a voice bubble either
 * through remember, which puts an object address under its file id beforehand, or through the
 * mocked fetch when it is asked for. Transcripts, heard marks and waves outlive a single bubble,
 * so the tests use different file ids.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { rememberVoiceUrl } from '#files/relay/chatMedia.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { AudioFileBubble, AudioStreamCard, canPlayAudioName } from './AudioFileBubble.tsx'
import { wasPlayed } from './heardVoices.ts'
import { VoiceBubble } from './VoiceBubble.tsx'
import { voiceWaveLevels } from './voiceWaves.ts'

const ctl = {
  username: 'me',
  account: 'a1',
  httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
}

/** Two seconds of an MP3 without a sound. */
function sound() {
  const frame = new Uint8Array(104)
  frame.set([0xff, 0xfb, 0x10, 0xc4])
  return new Blob(Array.from({ length: 77 }, () => frame))
}
const remember = (fileId: string, file: Blob) =>
  rememberVoiceUrl(fileId, Promise.resolve(URL.createObjectURL(file)))

test('a message whose length nobody told shows it, plays, and counts as heard', async () => {
  remember('f1', sound())
  await render(<VoiceBubble ctl={ctl} fileId="f1" name="a.mp3" durationMs={0} me="me" />)
  // The length comes from looking into the recording, which happens without a press and must not
  // count as hearing it.
  await expect.element(page.getByText('0:02')).toBeVisible()
  expect(wasPlayed('me', 'f1')).toBe(false)
  await page.getByRole('button', { name: '播放语音' }).click()
  await expect.poll(() => wasPlayed('me', 'f1')).toBe(true)
})

/** Hours of silence in some kilobytes: each packet of two bytes says "nothing" for 120 ms. */
function silence(seconds: number) {
  const text = (letters: string) => [...letters].map((letter) => letter.charCodeAt(0))
  // Four bytes, lowest first: 48000 becomes 128, 187, 0, 0.
  const number = (value: number) => [0, 8, 16, 24].map((shift) => (value >>> shift) & 255)
  const check = (bytes: readonly number[]) =>
    bytes.reduce((sum, byte) => {
      // Each byte enters at the top of a 32-bit sum. Bit operators give signed numbers, so below
      // zero means that the top bit is set and the polynomial is due.
      let next = sum ^ (byte << 24)
      for (let bit = 0; bit < 8; bit++) next = (next << 1) ^ (next < 0 ? 0x04c11db7 : 0)
      return next
    }, 0)
  let page = 0
  const pageOf = (packets: readonly number[][], samples: number, kind = 0) => {
    const start = [
      ...text('OggS'),
      0,
      kind,
      ...number(samples),
      ...number(0),
      ...number(1),
      ...number(page++),
    ]
    const rest = [packets.length, ...packets.map(({ length }) => length), ...packets.flat()]
    // The checksum is worked out with zeros in its own place, then put there.
    return new Uint8Array([...start, ...number(check([...start, ...number(0), ...rest])), ...rest])
  }
  const head = [...text('OpusHead'), 1, 1, 0, 0, ...number(48_000), 0, 0, 0]
  // A page holds 250 packets of 120 ms, or 30 seconds, and its count of samples runs on: 1,440,000
  // after the first, twice that after the second. 3600 seconds take 120 pages of 777 bytes, about
  // 93 KB.
  const pages = Array.from({ length: Math.ceil(seconds / 30) }, (_, at) =>
    pageOf(Array(250).fill([0xfb, 6]), (at + 1) * 250 * 5760),
  )
  return new Blob([pageOf([head], 0, 2), pageOf([[...text('OpusTags'), ...Array(8).fill(0)]], 0), ...pages])
}

test('hours of silence in a small file are never unpacked for their bars', async () => {
  const decode = vi.spyOn(OfflineAudioContext.prototype, 'decodeAudioData')
  // The seconds serve as the file id, so the second look can't be answered from the cache of the
  // first.
  const look = (seconds: number) => voiceWaveLevels(URL.createObjectURL(silence(seconds)), `${seconds}`)
  expect((await look(60))?.duration).toBeCloseTo(60, 0)
  expect(decode).toHaveBeenCalledOnce()
  expect(silence(3600).size).toBeLessThan(100_000)
  // The file is far below the limit of 2 MB, so it is its length, over 300 seconds, that turns it
  // away before decoding.
  expect(await look(3600)).toBeUndefined()
  expect(decode).toHaveBeenCalledOnce()
})

test('a recording is fetched when somebody wants to hear it, not when it comes into sight', async () => {
  // A body can be read only once, so each call gets a new Response.
  const request = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(sound()))
  await render(<VoiceBubble ctl={ctl} fileId="f4" name="a.mp3" durationMs={2000} me="me" />)
  // That nothing happens can't be polled for, so the effects get 300 ms in which they could ask
  // for the file.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(request).not.toHaveBeenCalled()
  await page.getByRole('button', { name: '播放语音' }).click()
  await expect.poll(() => wasPlayed('me', 'f4')).toBe(true)
  request.mockRestore()
})

test('its words are written down once, and folded away and back', async () => {
  vi.spyOn(aiConsentStore, 'ensure').mockResolvedValue(undefined as never)
  const request = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url) =>
      String(url).endsWith('/stt') ? Response.json({ text: '七点见' }) : new Response(sound()),
    )
  const { rerender } = await render(<VoiceBubble ctl={ctl} fileId="f2" name="a.mp3" durationMs={2000} />)
  await page.getByRole('button', { name: '转文字' }).click()
  await expect.element(page.getByText('七点见')).toBeVisible()
  await page.getByRole('button', { name: '收起文字' }).click()
  await page.getByRole('button', { name: '查看文字' }).click()
  await expect.element(page.getByText('七点见')).toBeVisible()
  expect(request.mock.calls.filter(([url]) => String(url).endsWith('/stt'))).toHaveLength(1)

  // Another message in its place has words of its own.
  await rerender(<VoiceBubble ctl={ctl} fileId="f6" name="a.mp3" durationMs={2000} />)
  await expect.element(page.getByRole('button', { name: '转文字' })).toBeEnabled()
  await expect.element(page.getByText('七点见')).not.toBeInTheDocument()
  request.mockRestore()
})

test('a message that is left and seen again waits for the words that are being written down', async () => {
  vi.spyOn(aiConsentStore, 'ensure').mockResolvedValue(undefined as never)
  let answer = (_: Response) => {}
  // The executor runs at once, so answer is the real resolver before anybody asks; the reply stays
  // open until the test calls it.
  const words = new Promise<Response>((resolve) => {
    answer = resolve
  })
  const request = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url) => (String(url).endsWith('/stt') ? words : new Response(sound())))
  const asked = () => request.mock.calls.filter(([url]) => String(url).endsWith('/stt')).length
  const message = <VoiceBubble ctl={ctl} fileId="f5" name="a.mp3" durationMs={2000} />
  const { unmount } = await render(
    <>
      {message}
      {message}
    </>,
  )
  const write = page.getByRole('button', { name: '转文字' })
  // Both copies match at first. Once this one is busy its label is '…', so the later click finds
  // just the other.
  await write.first().click()
  await expect.poll(asked).toBe(1)
  // The same message stands elsewhere, too, such as in what was searched for.
  await write.click()
  await expect.element(write).not.toBeInTheDocument()
  await unmount()
  await render(message)
  // The work outlives the bubbles: a new one finds it under the same key and starts out busy.
  await expect.element(page.getByRole('button', { name: '…' })).toBeDisabled()
  answer(Response.json({ text: '八点见' }))
  await expect.element(page.getByText('八点见')).toBeVisible()
  expect(asked()).toBe(1)
  request.mockRestore()
})

test('a file that can’t be played gives way to its card', async () => {
  expect([canPlayAudioName('a.mp3'), canPlayAudioName('a.wma'), canPlayAudioName('a.txt')]).toEqual([
    true,
    false,
    false,
  ])
  // The name passes for an MP3, so only the content gives it away. No press is needed: a failed
  // look at the bars is swallowed, and preparing the track then meets the broken file.
  remember('f3', new Blob(['no sound']))
  await render(<AudioFileBubble ctl={ctl} fileId="f3" name="a.mp3" fallback={<p>a.mp3</p>} />)
  await expect.element(page.getByText('a.mp3')).toBeVisible()
})

test('a long recording that can’t be had just now says so, and plays once it can', async () => {
  const gone = URL.createObjectURL(new Blob(['x']))
  URL.revokeObjectURL(gone)
  // The load below reads this variable when it is called, so a new address is enough for the
  // second try.
  let address = gone
  await render(<AudioStreamCard name="b.mp3" load={async () => address} fallback={<p>card</p>} />)
  const play = page.getByRole('button', { name: '播放', exact: true })
  await play.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('音频加载失败')
  address = URL.createObjectURL(sound())
  await play.click()
  await expect.element(page.getByRole('button', { name: '暂停', exact: true })).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})
