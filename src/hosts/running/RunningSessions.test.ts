/*
 * Runs the list of running sessions against a small relay held in memory. `replies` says what each
 * computer answers, by host and world, and a missing reply counts as a timeout; `watchers` keeps
 * the handlers, so that a test can send notices itself. Each test subscribes first, lets the
 * pending answers settle and then reads the snapshot.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import { RunningSessions } from './RunningSessions.ts'

const run = (runId: string, more: object = {}) => ({ runId, sessionId: `s-${runId}`, world: 'code', ...more })

function relay() {
  const changes = new Changes()
  const watchers = new Map<string, HostWatchHandlers>()
  // The second entry has no session id and must be left out of the list.
  const replies: Record<string, unknown> = { pc: [run('a'), { runId: 'b' }] }
  const ctl = {
    ...testReach().ctl,
    changes,
    hosts: [
      { device: 'pc', name: 'Studio', online: true },
      { device: 'old', name: 'Old', online: true },
      { device: 'off', name: 'Off', online: false },
    ],
    moduleHosts: [] as object[],
    cloudAssistTargets: [] as object[],
    command: async (_: string, { world }: { world?: string }, _ms: number, host: string) => {
      const reply = replies[`${host}${world ? ` ${world}` : ''}`]
      if (!reply) throw new Error('timeout')
      return reply
    },
    watchHost: (host: string, handlers: HostWatchHandlers) => {
      watchers.set(host, handlers)
      return () => void watchers.delete(host)
    },
  }
  // The second argument stands in for the app's activity events and never reports one.
  const running = new RunningSessions(ctl as never, () => () => {})
  const ids = () => running.snapshot().runs.map(({ runId, hostLabel }) => `${runId} ${hostLabel}`)
  return { ctl, replies, watchers, running, ids }
}

test('all that run are listed, with the computers that don’t answer', async () => {
  const { ctl, replies, watchers, running, ids } = relay()
  const stop = running.subscribe(() => {})
  expect(running.snapshot()).toMatchObject({ runs: [], loading: true })
  await settled()
  expect(running.snapshot()).toMatchObject({ unavailable: ['Old'], loading: false })
  expect(ids()).toEqual(['a Studio'])

  replies.pc = [run('c')]
  // The ended run goes at once, before any answer; the new reply with c is seen only after
  // settling.
  watchers.get('pc')!.run!({ device: 'pc', kind: 'end', runId: 'a' })
  expect(ids()).toEqual([])
  await settled()
  expect(ids()).toEqual(['c Studio'])

  ctl.hosts = []
  // Replacing the hosts tells nobody by itself. After this call the watchers must be gone, too.
  ctl.changes.tell()
  expect([ids(), watchers.size]).toEqual([[], 0])
  stop()
})

test('a cloud assistant shows what it is there for', async () => {
  const { ctl, replies, running, ids } = relay()
  ctl.hosts = []
  ctl.moduleHosts = [
    { device: 'cloud-1', name: '', online: true, cloudCode: 1, cloudGeneration: 1 },
    { device: 'cloud-2', name: 'Desk', online: true, cloudColleagues: 1, cloudGeneration: 1 },
  ]
  ctl.cloudAssistTargets = [{ hostDeviceId: 'cloud-2', generation: 1 }]
  const both = [run('coder'), run('mia', { colleague: 'Mia' })]
  Object.assign(replies, {
    'cloud-1 code': both,
    'cloud-1 workspace': [run('x', { world: 'workspace' }), run('y')],
    'cloud-2 code': both,
    'cloud-2 workspace': [run('z', { world: 'workspace' })],
  })
  const stop = running.subscribe(() => {})
  await settled()
  // The first cloud computer has coding only, so Mia's run is dropped there; the second has
  // colleagues only, so "coder" is. Run y is of the coding world and doesn't belong in a workspace
  // answer. The second one's workspace is asked for once, under the assistant's name, and comes
  // last.
  expect(ids()).toEqual(['coder 云 Nimbra', 'x 云 Nimbra', 'mia Desk', 'z 云 Nimbra'])
  stop()
})
