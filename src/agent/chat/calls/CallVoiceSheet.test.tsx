/*
 * Runs the voice sheet in a browser and checks choosing, searching, listening and dialling through
 * the roles and labels a user meets. Playback is observed by wrapping the play method that media
 * elements share: each element started is collected, and a test counts those that aren't paused.
 * Opening the sheet empties that collection first, so samples of an earlier test don't count, and
 * lets a test override single props of an audio call without extra voices.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { CallVoiceSheet } from './CallVoiceSheet.tsx'

setLocale('zh')

const button = (name: string | RegExp) => page.getByRole('button', { name })

async function open(props: object = {}) {
  players.clear()
  const onDial = vi.fn()
  const voices = { account: 'demo', video: false, seed: [], vesso: false, extras: [] }
  const { unmount } = await render(
    <CallVoiceSheet {...voices} onDial={onDial} onClose={closeWith(() => {})} {...props} />,
  )
  return { onDial, unmount }
}

const players = new Set<HTMLMediaElement>()
const play = HTMLMediaElement.prototype.play
// The real play still runs, because sounding() reads the paused flag of the element itself. With
// looping on, a count that falls to 0 means that the sheet stopped the sample.
vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(function (this: HTMLMediaElement) {
  players.add(this)
  // None falls silent by itself.
  this.loop = true
  return play.call(this)
})
const sounding = () => [...players].filter(({ paused }) => !paused).length

test('a voice is found, chosen and called with', async () => {
  const { onDial } = await open()
  await expect.element(button(/^风发少年/)).toHaveAttribute('aria-pressed', 'true')
  expect(
    page
      .getByRole('heading', { level: 3 })
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['男声', '女声'])
  const search = page.getByRole('searchbox', { name: '搜索…' })
  await search.fill('没有的声音')
  await expect.element(page.getByText('没有匹配项')).toBeVisible()
  await search.fill('温柔')
  // A gender without a match loses its heading as well as its rows.
  await expect.element(page.getByText('男声')).not.toBeInTheDocument()
  await button(/^温柔女声/).click()
  await button('拨打语音').click()
  expect(onDial).toHaveBeenCalledExactlyOnceWith('ICL_zh_female_wenrounvsheng_tob')
})

test.each([
  ['another tap', () => button(/^停止/).click()],
  ['another voice', () => button(/^温柔女声/).click()],
  ['a search', () => page.getByRole('searchbox').fill('a')],
  ['the call', () => button('拨打语音').click()],
])('a sample is silenced by %s', async (_, act) => {
  await open()
  await button('试听 风发少年').click()
  await expect.poll(sounding).toBe(1)
  await act()
  await expect.poll(sounding).toBe(0)
})

test('and by the end of the sheet', async () => {
  const { unmount } = await open()
  await button(/^试听/).click()
  await expect.poll(sounding).toBe(1)
  await unmount()
  // Not polled, unlike the cases above: the sample must be paused by the time unmounting is done.
  expect(sounding()).toBe(0)
})

test('a video call takes a voice that sees, or none', async () => {
  const { onDial } = await open({ video: true, seed: ['ICL_zh_male_chenwendashu_tob'] })
  await button('拨打视频').click()
  expect(onDial).toHaveBeenCalledExactlyOnceWith('ICL_zh_male_chenwendashu_tob')
  // The first sheet stays mounted, so there are two dial buttons and last() takes the one of this
  // sheet. With an empty seed and no vesso there is no voice to dial with.
  await open({ video: true })
  await expect.element(button('拨打视频').last()).toBeDisabled()
})
