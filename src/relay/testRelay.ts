/*
 * Gives tests a relay inside the process: the global `fetch` answers from a table, and events are
 * told by hand to whoever subscribed through `ctl`. `ctl` and `replies` are handed out as live
 * objects, so a test can change them between requests.
 */
import { vi } from 'vitest'
import { Listeners } from '#shared/Listeners.ts'
import type { ImEvent, OaEvent } from './socket/frames.ts'
import type { RelayStatus } from './socket/RelayConnection.ts'

/**
 * A function gets the parsed request body, and may return a promise to delay its answer.
 */
type Reply = object | number | ((body: unknown) => object | number | Promise<object | number>)

/** A signed-in controller, and a relay that answers from a table: a record, or the number of a refusal. */
export function testRelay(username: string, replies: Record<string, Reply>) {
  const asked: string[] = []
  const fetcher = async (url: string, { body, method = 'GET' }: RequestInit = {}) => {
    const { pathname, search } = new URL(url)
    const request = `${method} ${pathname}`
    asked.push(request)
    // An entry with the query wins over one with the path alone: `GET /a?x=1` is looked up before
    // `GET /a`. What isn't listed gets a 404.
    const reply = replies[request + search] ?? replies[request] ?? 404
    const given = typeof body === 'string' ? JSON.parse(body) : undefined
    const answer = typeof reply === 'function' ? await reply(given) : reply
    const isRefused = typeof answer === 'number'
    return new Response(isRefused ? '{}' : JSON.stringify(answer), { status: isRefused ? answer : 200 })
  }
  vi.stubGlobal('fetch', fetcher)

  const im = new Listeners<[ImEvent]>()
  const oa = new Listeners<[OaEvent]>()
  const statuses = new Listeners<[RelayStatus]>()
  const colleagues = new Listeners()
  const links = new Listeners()
  const regions = new Listeners<['cn' | 'intl']>()
  const ctl = {
    account: '',
    username,
    status: 'online' as RelayStatus,
    base: 'https://relay.example.org',
    cloud: { listed: undefined },
    // Reads `ctl` at each call, so emptying `username` signs the controller out.
    httpAuth: () => (ctl.username ? { base: ctl.base, token: 'token' } : null),
    onIm: im.add,
    onOa: oa.add,
    onImStatus: statuses.add,
    onStatus: statuses.add,
    onColleagues: colleagues.add,
    onLinkRestored: links.add,
    onPrimaryChanged: regions.add,
  }
  return {
    ctl,
    replies,
    /** How often something was asked for since the last look. */
    count(request: string) {
      // The log holds no queries, so `GET /a` counts `GET /a?x=1` too. Each look empties the whole
      // log, including requests other than the one counted.
      const { length } = asked.filter((one) => one === request)
      asked.length = 0
      return length
    },
    tellIm: (event: ImEvent) => im.tell(event),
    tellOa: (event: OaEvent) => oa.tell(event),
    tellColleagues: () => colleagues.tell(),
    restoreLink: () => links.tell(),
    // Reaches the listeners of both `onImStatus` and `onStatus`, but leaves `ctl.status` as it is.
    tellStatus: (status: RelayStatus) => statuses.tell(status),
    tellRegion: (region: 'cn' | 'intl') => regions.tell(region),
  }
}

/** A reply that comes when the test gives it. */
export function heldReply<Value>() {
  // The promise runs its callback at once, so `give` is already the real resolver when it is
  // returned.
  let give = (_: Value) => {}
  const reply = new Promise<Value>((resolve) => {
    give = resolve
  })
  return { reply, give }
}
