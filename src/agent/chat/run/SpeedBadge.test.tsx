/*
 * Renders the badge in a real browser, first alone and then within the message list and footer of
 * a test phone. The first test holds the reading in a variable that the badge polls, so a new
 * value reaches the screen by the timer, not by a render. The second replaces the speed reader of
 * a chat and switches the computer off and on.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { RunFooter } from '../dock/RunFooter.tsx'
import { MessageList } from '../rows/MessageList.tsx'
import { TestPhone } from '../testComputer.ts'
import { SpeedBadge } from './SpeedBadge.tsx'
import type { SpeedReading } from './speedMeter.ts'

test('waits with the user, then follows the speed while it is in sight', async () => {
  // 61 seconds read as 1:01; the pattern below leaves the seconds open, since the clock goes on
  // during the test.
  let reading: SpeedReading = { generating: false, waiting: true, waitingSince: Date.now() - 61_000 }
  const badge = (isShown: boolean) => (
    <PaneShown value={isShown}>
      <SpeedBadge speed={{ read: () => reading }} />
    </PaneShown>
  )
  const screen = await render(badge(true))
  await expect.element(screen.getByText(/等模型回复 · 已等 1:\d\d/)).toBeVisible()

  reading = { generating: true, tokensPerSecond: 41.6, source: 'live' }
  await expect.element(screen.getByTitle('输出速度')).toHaveTextContent('42 tok/s')

  await screen.rerender(badge(false))
  reading = { generating: false }
  // Longer than the 400 ms between two refreshes: a timer still running in the hidden pane would
  // have taken the idle reading and removed the badge.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await expect.element(screen.getByTitle('输出速度')).toBeVisible()
  await screen.rerender(badge(true))
  await expect.element(screen.getByTitle('输出速度')).not.toBeInTheDocument()
})

test('nobody is said to work, or to wait for the model, on a computer that is away', async () => {
  const phone = new TestPhone()
  const chat = await phone.open()
  chat.run.follow('r1', { blocks: [] })
  chat.speed.read = () => ({ generating: false, waiting: true, waitingSince: Date.now() - 61_000 })
  const screen = await render(
    <>
      <MessageList chat={chat} onQuote={() => {}} />
      <RunFooter chat={chat} isTalking={false} isRecording={false} />
    </>,
  )
  const told = ['正在工作', /等模型回复/].map((text) => screen.getByText(text))
  for (const text of told) await expect.element(text).toBeVisible()
  // The replaced reader goes on reporting a wait, so the text can't vanish because of the reading.
  phone.computer.setOnline(false)
  for (const text of told) await expect.element(text).not.toBeInTheDocument()
  phone.computer.setOnline(true)
  for (const text of told) await expect.element(text).toBeVisible()
})
