import { expect, test } from 'vitest'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android')
const { holdScreen } = await import('./holdScreen.ts')

test('an app gets the screen until it ends, but only where it can do the phone no harm', async () => {
  const told: boolean[] = []
  const hold = (runId: string) => holdScreen('auto', runId, ({ supported }) => told.push(supported))
  const release = await hold('run-1')
  expect(told).toEqual([true])
  release()
  const called = () => phone.calls.map(({ method }) => method)
  await expect.poll(called).toContain('release')

  phone.setOption('frames', 'together')
  await expect(hold('run-2')).rejects.toMatchObject({ code: 'unsafe_runtime' })
  expect(called().filter((method) => method === 'acquire')).toHaveLength(1)
})
