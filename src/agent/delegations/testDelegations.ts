import { vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { DelegationStore } from './DelegationStore.ts'

export const row = (id: string, fields: object = {}) => ({
  id,
  colleagueName: '小满',
  task: '写周报',
  status: 'running',
  createdAt: 1000,
  updatedAt: 2000,
  ...fields,
})

/** A refusal with its text, or what the relay answers. */
type Reply = { status: number; error: string } | object

/** A store of its own, and the relay that it asks. */
export function testStore() {
  const clock = new ManualClock()
  const replies: Record<string, Reply | Promise<Reply>> = { '': { delegations: [] } }
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    // A path such as /app/delegations/d-1 becomes d-1, and the bare list becomes the empty key
    // that replies starts with.
    const path = new URL(url).pathname.replace(/^\/app\/delegations\/?/, '')
    asked.push(method === 'POST' ? `POST ${path}` : path)
    // A reply may be a promise, which lets a test hold a request open; a path without a reply gets
    // a 500.
    const reply = await (replies[path] ?? { status: 500, error: 'broken' })
    const status = 'status' in reply ? Number(reply.status) : 200
    return new Response(JSON.stringify(reply), { status })
  })
  const [runs, links, regions] = [new Listeners<[never]>(), new Listeners(), new Listeners<[never]>()]
  const ctl = {
    account: 'a-1',
    username: 'ann',
    auth: { base: 'https://relay.example.org', token: 'first' } as { base: string; token: string } | null,
    // Reads the field at each call, so a later change of auth reaches the store.
    httpAuth: () => ctl.auth,
    onRun: runs.add,
    onLinkRestored: links.add,
    onPrimaryChanged: regions.add,
  }
  const store = new DelegationStore(ctl as never, { clock, isHidden: () => false, onSeen: () => () => {} })
  return {
    clock,
    ctl,
    replies,
    store,
    /** What was asked for since the last look. */
    asked: () => asked.splice(0),
    tellRun: () => runs.tell(undefined as never),
    restoreLink: () => links.tell(),
    changeRegion: (base: string) => {
      ctl.auth = { base, token: 'first' }
      regions.tell(undefined as never)
    },
  }
}
