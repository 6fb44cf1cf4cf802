/*
 * Drives `ColleagueModels` with a made-up controller, to check what makes it load again: the
 * computer coming online, notices from it, and the retry after an error. Commands are counted or
 * made to fail, so the tests can tell a needed loading from a superfluous one.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import { Listeners } from '#shared/Listeners.ts'
import { ColleagueModels } from './ColleagueModels.ts'

test('what can be chosen comes back with the computer, and follows what is set there', async () => {
  const changes = new Listeners()
  const watchers: HostWatchHandlers[] = []
  const computer = { device: 'pc', online: false }
  let hostedModel = 'large'
  const command = vi.fn(async (method: string) => {
    if (!computer.online) throw new Error('离线')
    return method === 'config.get' ? { hostedModel } : {}
  })
  const ctl = {
    ...testReach().ctl,
    hosts: [computer],
    changes: { subscribe: changes.add },
    command,
    // Stopping empties the list, by which the end of the test sees that nobody watches any more.
    watchHost: (_: string, handlers: HostWatchHandlers) => {
      watchers.push(handlers)
      return () => void watchers.splice(0)
    },
  }
  const models = new ColleagueModels(ctl as never, 'pc', 'session-1')
  const stop = models.subscribe(() => {})
  await vi.waitFor(() => expect(models.snapshot()).toMatchObject({ isLoaded: false, error: '离线' }))

  computer.online = true
  // `waitFor` gives up after a second by default, before the retry at 5000 ms, so it must be this
  // change that loads the models.
  changes.tell()
  await vi.waitFor(() =>
    expect(models.snapshot()).toMatchObject({ isLoaded: true, error: '', globalModel: { model: 'large' } }),
  )

  hostedModel = 'mini'
  watchers[0]!.config!({})
  await vi.waitFor(() => expect(models.snapshot().globalModel?.model).toBe('mini'))

  // Forgets the commands of earlier loadings, which would spoil the check below.
  command.mockClear()
  // Neither another conversation nor a notice that names its model may cause a loading.
  watchers[0]!.sessions!({ sessionId: 'session-2' })
  watchers[0]!.sessions!({ sessionId: 'session-1', model: 'deep' })
  expect(command).not.toHaveBeenCalled()
  watchers[0]!.sessions!({ sessionId: 'session-1' })
  // Checked without waiting: the loading has to begin within the notice itself.
  expect(command).toHaveBeenCalledWith('sessions.get', { id: 'session-1', tail: 1 }, undefined, 'pc')
  stop()
  expect(watchers).toEqual([])
})

test('after a cut in the line the models come back by themselves, and what was known stays meanwhile', async () => {
  const clock = new ManualClock()
  const command = vi.fn(async (method: string) => (method === 'config.get' ? { hostedModel: 'large' } : {}))
  const ctl = {
    ...testReach().ctl,
    hosts: [{ device: 'pc', online: true }],
    changes: { subscribe: new Listeners().add },
    command,
    watchHost: () => () => {},
  }
  const models = new ColleagueModels(ctl as never, 'pc', 'session-1', clock)
  const stop = models.subscribe(() => {})
  await vi.waitFor(() => expect(models.snapshot().isLoaded).toBe(true))
  // Hits `config.get`, the first command of a loading; a failure of `sessions.get` would go
  // unnoticed.
  command.mockRejectedValueOnce(new Error('连接已断开'))
  await models.loadColleagueModels()
  expect(models.snapshot()).toMatchObject({ isLoaded: true, error: '连接已断开' })
  // The manual clock reaches the retry without a real wait.
  await clock.advance(5000)
  await vi.waitFor(() => expect(models.snapshot().error).toBe(''))
  stop()
})
