/*
 * Checks against a simulated clock and page that a short note's time runs only while chat and page
 * are both in sight, and that a replaced note can't clear its successor.
 */
import { expect, test, vi } from 'vitest'
import { TestPhone } from './testComputer.ts'

test('a note stays until somebody has had the time to read it', async () => {
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', new EventTarget())
  const phone = new TestPhone()
  const { clock } = phone
  const chat = await phone.open()
  const { notices } = chat
  const text = () => notices.snapshot().screen
  const putAway = (isAway: boolean) => {
    page.visibilityState = isAway ? 'hidden' : 'visible'
    page.dispatchEvent(new Event('visibilitychange'))
  }

  chat.setShown(false)
  notices.screen('下载失败')
  await clock.advance(60_000)
  putAway(true)
  chat.setShown(true)
  await clock.advance(60_000)
  putAway(false)
  // The 4000 ms start at the return to the page: after 3900 the note stands, after 4100 it is
  // gone.
  await clock.advance(3900)
  expect(text()).toBe('下载失败')
  await clock.advance(200)
  expect(text()).toBeUndefined()

  // The wait begun while hidden must be cancelled.
  putAway(true)
  notices.screen('下载失败')
  notices.screen(undefined)
  notices.screen('正在开始新话题…', Number.POSITIVE_INFINITY)
  putAway(false)
  await clock.advance(60_000)
  expect(text()).toBe('正在开始新话题…')
  vi.unstubAllGlobals()
})
