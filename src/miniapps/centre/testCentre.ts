/*
 * Builds a `Centre` over a fake relay held in memory, for tests. The `relay` object is the shared
 * state: a test may change its fields at any time, and the client's methods read them when they
 * are called. Each of these methods goes through `answer`, which logs the request, settles its
 * reply or refusal at once and delivers it when `line` does. `restoreLink` and `revoke` set off
 * the events that are listened for on `ctl`.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { MiniAppListing, MiniAppPage } from '../records/listing.ts'
import { Centre } from './Centre.ts'

const appNamed = (name: string): MiniAppListing => ({
  id: `app-${name}`,
  name,
  favorite: false,
  available: true,
})

/** A centre over a relay that has a few apps, two to a page. */
export function testCentre({
  clock = systemClock,
  names = ['Tea', 'Chess', 'Piano', 'Lamp', 'Rain'],
  store = memoryKeyValue(),
  username = 'Lin',
}: {
  clock?: Clock
  names?: string[]
  store?: ReturnType<typeof memoryKeyValue>
  username?: string
} = {}) {
  const relay = {
    apps: names.map(appNamed),
    recent: [] as string[],
    authored: [] as string[],
    secret: 'first-secret',
    /** What was asked for, in order. */
    asked: [] as string[],
    /** Fails what is asked for while it is there. */
    refusal: undefined as Error | undefined,
    /** Answers are under way until it settles. */
    line: Promise.resolve(),
  }

  async function answer<Value>(request: string, reply: () => Value, signal?: AbortSignal) {
    relay.asked.push(request)
    // Line, refusal and reply are fixed at the call, so what a test changes while a request is
    // under way affects later ones only. An aborted request ends as aborted, even if it was
    // refused too.
    const { line, refusal } = relay
    const value = refusal ? undefined : reply()
    await line
    signal?.throwIfAborted()
    if (refusal) throw refusal
    return value as Value
  }

  const pageOf = (apps: MiniAppListing[], cursor = '0'): MiniAppPage => {
    // A cursor is the index of the page's first app. Of five apps, '2' gives the third and fourth
    // with `nextCursor` '4', and '4' gives the fifth with none, as 5 isn't above 6.
    const end = Number(cursor) + 2
    return { apps: apps.slice(Number(cursor), end), ...(apps.length > end && { nextCursor: String(end) }) }
  }
  // Keeps the order of `relay.apps`, not that of the ids, and leaves out ids it doesn't know.
  const appsIn = (ids: readonly string[]) => relay.apps.filter(({ id }) => ids.includes(id))
  // These are functions because `relay.apps` is replaced as a whole; an array taken here would go
  // out of date.
  const scopes = {
    store: () => relay.apps,
    favorites: () => relay.apps.filter(({ favorite }) => favorite),
    mine: () => appsIn(relay.authored),
  }

  const client: ConstructorParameters<typeof Centre>[1] = {
    get: (id, signal) => answer(`get ${id}`, () => appsIn([id])[0]!, signal),
    list: (scope, query = '', cursor, signal) => {
      // Only the name is put in lower case; the query must come that way already.
      const found = () => scopes[scope]().filter(({ name }) => name.toLowerCase().includes(query))
      // Empty parts drop out: the second page of the store without a search is logged as `store
      // 2`.
      const request = [scope, query, cursor].filter(Boolean).join(' ')
      return answer(request, () => pageOf(found(), cursor), signal)
    },
    recent: (cursor, signal) => answer('recent', () => pageOf(appsIn(relay.recent), cursor), signal),
    favorite: (id, favorite) =>
      answer(`favorite ${id} ${favorite}`, () => {
        // Makes a new object, so a listing handed out before keeps its old `favorite`.
        relay.apps = relay.apps.map((app) => (app.id === id ? { ...app, favorite } : app))
      }),
    credentials: () => answer('credentials', () => ({ appSecret: relay.secret })),
    rotateCredentials: () =>
      answer('rotate', () => {
        relay.secret = `next-${relay.secret}`
        return { appSecret: relay.secret }
      }),
  }

  const links = new Listeners()
  const revoked = new Listeners()
  const ctl = {
    account: '',
    username,
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
    onLinkRestored: links.add,
    onMiniApp: revoked.add,
  }
  return {
    centre: new Centre(ctl as never, client, { clock, store }),
    client,
    ctl,
    relay,
    restoreLink: () => links.tell(),
    revoke: () => revoked.tell(),
    store,
  }
}

export const namesIn = ({ apps }: { apps: readonly MiniAppListing[] }) => apps.map(({ name }) => name)
