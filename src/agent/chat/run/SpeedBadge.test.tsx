import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { SpeedBadge } from './SpeedBadge.tsx'
import type { SpeedReading } from './speedMeter.ts'

test('waits with the user, then follows the speed while it is in sight', async () => {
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
  await new Promise((resolve) => setTimeout(resolve, 500))
  await expect.element(screen.getByTitle('输出速度')).toBeVisible()
  await screen.rerender(badge(true))
  await expect.element(screen.getByTitle('输出速度')).not.toBeInTheDocument()
})
