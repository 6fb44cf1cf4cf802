/*
 * Drives OfficeNotices with a store changed by hand and a Map that stands for the phone's
 * notifications. Loading plays a fetch that came in, telling plays a relay event, and the tests
 * interleave the two to catch notices that are out of date before they show. beforeEach renews the
 * store, the map and the switches, but doesn't reset the calls counted by progressOf.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OaOrgSnapshot, OaOrgSummary } from '#people/organisations/OaOrgStore.ts'
import type { OaEvent } from '#relay/socket/frames.ts'
import { Store } from '#shared/Store.ts'
import { OfficeNotices } from './OfficeNotices.ts'

const loaded: OaOrgSnapshot = {
  orgs: [],
  count: 0,
  dot: false,
  loaded: true,
  loading: false,
  error: '',
  revision: 1,
}
const org = (counts: Partial<OaOrgSummary> = {}): OaOrgSummary => ({
  id: 'o1',
  name: '青桐设计',
  memberCount: 3,
  todo: 0,
  mineUpdated: 0,
  ccUpdated: 0,
  ...counts,
})

class Orgs extends Store<OaOrgSnapshot> {
  tell: (event: OaEvent) => void = () => {}
  /**
   * Holds a single listener, the one that follow registers; until then tell does nothing.
   */
  onFrame = (listener: (event: OaEvent) => void) => {
    this.tell = listener
    return () => {}
  }
  load(counts: Partial<OaOrgSummary>) {
    const { revision } = this.snapshot()
    // The revision has to rise with each load, since OfficeNotices compares revisions to see
    // whether a quiet state is newer than an event.
    this.change({ orgs: [org(counts)], count: counts.todo ?? 0, revision: revision + 1 })
  }
}

/** What the phone shows, by tags. */
const shown = new Map<string, { body: string; route: string }>()
let orgs: Orgs
let isHidden: boolean
const progressOf = vi.fn(async (): Promise<string | undefined> => '你的《报销》 已通过')
/**
 * Runs inside notify just before the notice appears, so a test can change the state at that
 * moment.
 */
let notified = async () => {}

beforeEach(() => {
  shown.clear()
  isHidden = true
  notified = async () => {}
  orgs = new Orgs(loaded)
  new OfficeNotices({
    orgs,
    tr: (text) => text,
    isHidden: () => isHidden,
    isCurrent: () => true,
    progressOf,
    async notify({ body, route, tag }) {
      await notified()
      shown.set(tag, { body, route })
    },
    withdraw: (tag) => void shown.delete(tag),
    shown: (start) =>
      [...shown.keys()].flatMap((tag) => (tag.startsWith(start) ? tag.slice(start.length) : [])),
  }).follow()
})

test('what waits for the user is told, and taken back once nothing waits', async () => {
  orgs.load({ todo: 1 })
  orgs.tell({ event: 'todo', org: 'o1', approval: 'a1' })
  await vi.waitFor(() => expect(shown.get('oa-todo')).toMatchObject({ route: 'oa:o1:a1' }))
  orgs.load({ todo: 1 })
  expect(shown.size).toBe(1)
  orgs.load({ todo: 0 })
  expect(shown.size).toBe(0)
})

test('what was dealt with while the phone was about to tell of it does not stay', async () => {
  orgs.load({ todo: 1 })
  // The event is taken at revision 2, and this load makes 3 with nothing waiting. Its own
  // withdrawal comes too early, before the notice is in the map, so only the check after notify (3
  // is later than 2) can remove it.
  notified = async () => orgs.load({ todo: 0 })
  orgs.tell({ event: 'todo' })
  await vi.waitFor(() => expect(orgs.snapshot().count).toBe(0))
  await vi.waitFor(() => expect(shown.size).toBe(0))
})

test('progress that an earlier run of the app has told is taken back once nothing is new', () => {
  shown.set('oa-mine-a0', { body: '你的《报销》 已通过', route: 'oa:o1:a0' })
  // This run never told of a0, so it can be found only among the shown tags, and those are cleared
  // only once no organisation has news.
  orgs.load({ mineUpdated: 1 })
  expect(shown.size).toBe(1)
  orgs.load({})
  expect(shown.size).toBe(0)
})

test('progress is told until it was seen, and not at all when it was seen before it could be read', async () => {
  orgs.load({ mineUpdated: 1 })
  const update = { event: 'update', org: 'o1', approval: 'a1' }
  orgs.tell(update)
  await vi.waitFor(() =>
    expect(shown.get('oa-mine-a1')).toEqual({ body: '你的《报销》 已通过', route: 'oa:o1:a1' }),
  )
  orgs.load({})
  expect(shown.size).toBe(0)

  // The event comes at revision 3, and the load during the reading makes the organisation quiet at
  // 4, so the text arrives for something already seen.
  progressOf.mockImplementationOnce(async () => {
    orgs.load({})
    return '你的《报销》 已通过'
  })
  const told = vi.spyOn(shown, 'set')
  orgs.tell(update)
  // The first half of this test made one of the two calls.
  await vi.waitFor(() => expect(progressOf).toHaveResolvedTimes(2))
  expect(told).not.toHaveBeenCalled()
})

test('somebody who looks at the app is told nothing', async () => {
  isHidden = false
  orgs.tell({ event: 'todo' })
  await Promise.resolve()
  expect(shown.size).toBe(0)
})
