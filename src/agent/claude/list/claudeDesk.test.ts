/*
 * Runs a ClaudeDesk against a scripted computer whose replies are swapped between steps, and
 * checks rows, error and folder after each.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import { ClaudeDesk } from './ClaudeDesk.ts'

test('the list follows the computer, and stays while that can’t be asked', async () => {
  const { ctl, go } = testReach()
  // The empty system.info has neither cwd nor root, so the folder stays at its first value "/".
  const replies: Record<string, unknown> = { 'claude.sessions.list': [{ id: 'a' }], 'system.info': {} }
  const watchers = new Set<HostWatchHandlers>()
  // A set, so repeated calls to one host count once.
  const asked = new Set<string | undefined>()
  const desk = new ClaudeDesk(
    {
      ...ctl,
      command: async (method: string, _params?: object, _ms?: number, host?: string) => {
        asked.add(host)
        if (!replies[method]) throw new Error('不可用')
        return replies[method]
      },
      watchHost: (_: string, handlers: HostWatchHandlers) => {
        watchers.add(handlers)
        return () => void watchers.delete(handlers)
      },
    } as never,
    'mac',
  )
  const ids = () => desk.sessions.snapshot().rows.map(({ id }) => id)
  const stop = desk.follow()
  await settled()
  expect([ids(), desk.snapshot().folder]).toEqual([['a'], '/'])

  // The reply arrives but is no array, which makes the desk's fetch throw; the rows read before
  // must survive that.
  replies['claude.sessions.list'] = 'nonsense'
  for (const { run } of watchers) run?.({ device: 'mac', kind: 'end' })
  await settled()
  expect([ids(), desk.sessions.snapshot().error]).toEqual([['a'], '电脑的回复看不懂'])

  replies['claude.sessions.list'] = [{ id: 'b' }, { id: 'a' }]
  replies['system.info'] = { root: '/work' }
  // Coming back triggers the full read. The watchers' run only refreshes the sessions, so the new
  // folder can only come from here.
  go('away')
  go('there')
  await settled()
  expect([ids(), desk.sessions.snapshot().error, desk.snapshot().folder]).toEqual([['b', 'a'], '', '/work'])
  // Each command named the Mac as its host, none left it out.
  expect([...asked]).toEqual(['mac'])
  stop()
  expect(watchers.size).toBe(0)
})
