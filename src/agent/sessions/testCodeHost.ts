import { ManualClock } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import type { SessionMirror } from '../mirror/SessionMirror.ts'
import { CodeHost, type SessionsController } from './list/CodeHost.ts'

/** A row as a computer sends it, so many minutes before the others. */
export const row = (id: string, minutesAgo = 0, more: object = {}) => ({
  id,
  title: `Title ${id}`,
  cwd: '/Users/ann/code/app',
  messageCount: 2,
  updatedAt: 1_800_000_000_000 - minutesAgo * 60_000,
  ...more,
})

type Answer = (params: Record<string, unknown>) => unknown

/** A computer in a test: what it answers, what it was asked, and the phone's copy of its list. */
export function testCodeHost(answers: Record<string, Answer>, copy?: unknown[]) {
  const clock = new ManualClock()
  const changes = new Changes()
  const watchers = new Set<HostWatchHandlers>()
  const it = { reach: 'there' as HostReach, copy, tasks: [] as object[], isSignedIn: true }
  const asked: [method: string, params: object][] = []
  const forgotten: string[] = []

  const ctl = {
    account: 'ann',
    username: 'ann',
    httpAuth: () => (it.isSignedIn ? { base: 'https://relay', token: 't' } : null),
    hosts: [{ device: 'mac', name: 'Mac', online: true, version: '3.2.0' }],
    moduleHosts: [],
    cloudAssistTargets: [],
    boundCloud: undefined,
    boundCloudCurrent: true,
    moduleIdentity: () => undefined,
    changes,
    reachOf: () => it.reach,
    tasksList: async () => it.tasks,
    watchHost(_: string, handlers: HostWatchHandlers) {
      watchers.add(handlers)
      return () => watchers.delete(handlers)
    },
    async command(method: string, params: Record<string, unknown> = {}) {
      // Answered before anything is noted, so these requests neither show up in asked nor need an
      // entry in the table.
      if (method === 'sessions.get') return null
      asked.push([method, params])
      // A method without an entry throws here and so rejects the command, but it has already been
      // noted in asked.
      return answers[method]!(params)
    },
  } as unknown as SessionsController

  let generation = 0
  const mirror = {
    nextListGeneration: () => ++generation,
    readList: async () => it.copy,
    async writeList(list: unknown[]) {
      it.copy = list
    },
    sessionRevision: async () => undefined,
    deleteSession: async (id: string) => void forgotten.push(id),
    // Rejects on every call, so what a test does has to get along with live data that can't be
    // cleared.
    async clearLive() {
      throw new Error('locked')
    },
  } as unknown as SessionMirror

  return {
    it,
    clock,
    asked,
    forgotten,
    host: new CodeHost(ctl, 'mac', clock, mirror),
    /** The computer tells something. */
    notify(call: (handlers: HostWatchHandlers) => void) {
      // Goes over a copy, since a handler may add or remove watchers while it runs, and a Set
      // would also visit those added meanwhile.
      for (const handlers of [...watchers]) call(handlers)
    },
    reach(reach: HostReach) {
      // Set before the change is told, so a listener that asks reachOf gets the new state.
      it.reach = reach
      changes.tell()
    },
  }
}
