/*
 * Runs the list screens and the store behind them in a browser, against a relay that exists only
 * as a stub of fetch. The stub keeps its lists in memory, notes what it is asked, and can fail a
 * request before or after carrying it out. Tests drive either the rendered screen or the store
 * that cloudListsFor gives for the same controller, and compare what is shown with what was asked.
 * Through the controller they can also push events or change the relay's address. Copies of the
 * lists stay in localStorage, so it has to be emptied before each test.
 */
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { heldReply } from '#relay/testRelay.ts'
import { CloudDocsScreen, CloudTablesScreen } from './CloudListScreen.tsx'
import { cloudListsFor } from './CloudLists.ts'
import type { CloudScreenActions } from './CloudScreenActions.ts'
import { forgetCloudLists } from './cloudListCopies.ts'

beforeEach(() => localStorage.clear())
afterEach(() => vi.unstubAllGlobals())

interface Item {
  id: string
  title: string
  level?: string
  conv?: string
  ownerName?: string
  rows?: number
}

/** A relay with lists, which a test can make refuse or lose its answers. */
function testRelay(more: Partial<Record<'mine' | 'sharedIn' | 'sharedOut' | 'groupTables', Item[]>> = {}) {
  // The defaults come first, so a test names just the lists it cares about. The object is changed
  // in place by requests and by tests, and the next GET shows the result.
  const lists = { mine: [] as Item[], sharedOut: [], sharedIn: [], groupTables: [], groupDocs: [], ...more }
  const asked: string[] = []
  // Keyed by method and path, such as "DELETE /app/tables/a". "refused" answers 403 and "unheard"
  // throws, both before anything changes; "lost" throws after the change was made, so the client
  // can't tell it from "unheard" by the error alone.
  const troubles = new Map<string, 'lost' | 'refused' | 'unheard'>()
  vi.stubGlobal('fetch', async (url: string, { body, method = 'GET' }: RequestInit = {}) => {
    const { pathname } = new URL(url)
    const request = `${method} ${pathname}`
    // Noted before any trouble is looked up, so failed requests count as asked too.
    asked.push(request)
    const trouble = troubles.get(request)
    if (trouble === 'refused') return new Response(JSON.stringify({ error: '不行' }), { status: 403 })
    if (trouble === 'unheard') throw new TypeError('Failed to fetch')
    if (method === 'DELETE') {
      // Just the user's own rows can be deleted here. An id that isn't among them gets a 404, and
      // that answer goes out before the "lost" trouble has its turn.
      const left = lists.mine.filter(({ id }) => !pathname.endsWith(id))
      if (left.length === lists.mine.length) return new Response('{}', { status: 404 })
      lists.mine = left
    }
    // The id comes from the number of rows before: new0 in an empty list, new1 beside one other.
    // The row goes to the front because the answer to a POST names the first row.
    if (request === 'POST /app/tables')
      lists.mine = [{ id: `new${lists.mine.length}`, title: '' }, ...lists.mine]
    // Takes the id out of the path: /app/tables/new1/groups gives new1.
    const attached = /(\w+)\/groups$/.exec(pathname)?.[1]
    if (attached) lists.groupTables.push({ id: attached, title: '', conv: JSON.parse(String(body)).conv })
    if (trouble === 'lost') throw new TypeError('Failed to fetch')
    if (method === 'POST') return new Response(JSON.stringify({ id: lists.mine[0]?.id }))
    // Every single table or document gets this title, while a newly made row has an empty one. So
    // this text on the screen shows that an editor has loaded its item, not that a row is in the
    // list.
    const item = { title: '新的一张', role: 'owner', columns: [], rows: [], blocks: [] }
    // Paths that end in "s", like /app/tables and /app/docs, ask for the lists; /app/tables/new1
    // asks for one item.
    return new Response(JSON.stringify(/s$/.test(pathname) ? lists : item))
  })
  const pushes = new Set<(event: object) => void>()
  const moves = new Set<() => void>()
  // Read anew at each httpAuth() call, so that move() takes effect without another controller.
  let base = 'https://relay.example.org'
  // Takes a listener and hands back a way to stop, but never calls it.
  const silent = () => () => {}
  const ctl = {
    account: 'a',
    username: 'me',
    changes: new Changes(),
    httpAuth: () => ({ base, token: 't' }),
    onTables: (listener: (event: object) => void) => {
      pushes.add(listener)
      return () => pushes.delete(listener)
    },
    onDocs: silent,
    onOa: silent,
    onStatus: silent,
    onIm: silent,
    onImStatus: silent,
    onLinkRestored: silent,
    onPrimaryChanged: (listener: () => void) => {
      moves.add(listener)
      return () => moves.delete(listener)
    },
  }
  return {
    ctl: ctl as never,
    lists,
    troubles,
    asked,
    loads: () => asked.filter((request) => request === 'GET /app/tables').length,
    /** The user chooses another region. */
    move: (to: string) => {
      // The address changes before the listeners run, as they may ask for it at once.
      base = to
      for (const listener of moves) listener()
    },
    push: (event: object) => {
      for (const listener of pushes) listener(event)
    },
  }
}

const show = (screen: ReactNode) => render(<div style={{ display: 'flex', height: '100vh' }}>{screen}</div>)

/**
 * A fixed wait, for checks that something did not happen: polling would pass at the first look,
 * before a late request or redraw could come.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 700))

/**
 * Plays a touch that starts at x = 300 and moves in two steps; with to = -60 it goes 300, 270,
 * 240. With "touchcancel" as the end the gesture is broken off instead of finished.
 */
function drag(element: Element, to: number, end = 'touchend') {
  const touch = (clientX: number) => [new Touch({ identifier: 1, target: element, clientX, clientY: 10 })]
  const send = (type: string, touches: Touch[]) =>
    element.dispatchEvent(new TouchEvent(type, { touches, changedTouches: touches, bubbles: true }))
  send('touchstart', touch(300))
  send('touchmove', touch(300 + to / 2))
  send('touchmove', touch(300 + to))
  // No finger is left on the screen at the end, hence no touches.
  send(end, [])
}

test('tables by how they are reached; whoever writes in one makes no list load', async () => {
  const relay = testRelay({
    mine: [{ id: 'a', title: '', ownerName: '叶知秋', rows: 8 }],
    sharedIn: [{ id: 'b', title: '借的', level: 'viewer' }],
  })
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} onBack={() => {}} />)
  await expect.element(screen.getByRole('button', { name: '云表格 叶知秋 · 8 行' })).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '借的 仅查看' })).toBeVisible()
  await expect.element(screen.getByText('参与的群表格')).not.toBeInTheDocument()
  // Lets the loads that come with opening the screen finish, or they would be counted as caused by
  // the push.
  await settled()
  const before = relay.loads()
  relay.push({ event: 'presence', table: 'a' })
  await settled()
  expect(relay.loads()).toBe(before)
  // Changes the relay's row alone; the screen can learn of it just by loading again, which the
  // "ops" event must bring about.
  relay.lists.mine[0]!.title = '改了名'
  relay.push({ event: 'ops', table: 'a' })
  await expect.element(screen.getByText('改了名')).toBeVisible()
  await screen.unmount()

  // The next visit begins with what was there, also while the relay is silent.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  // The controller is a copy, thus another object, and fetch never answers: the title has to come
  // from the copy in localStorage.
  const next = await show(<CloudTablesScreen ctl={{ ...(relay.ctl as object) } as never} />)
  await expect.element(next.getByText('改了名')).toBeVisible()
  // "Me" finds the copies of "me", since both sides normalize the name. It stands last in the
  // encoded scope, so the end of a key is enough to match, whatever the relay.
  forgetCloudLists({ account: 'a', username: 'Me' })
  expect(Object.keys(localStorage).filter((key) => key.includes('.list.'))).toEqual([])
})

test('after a change of region its own lists are there at once, however bad the line is', async () => {
  const [old, other] = relayNodes.map(({ ws }) => wsToHttpUrl(ws)) as [string, string]
  const relay = testRelay({ mine: [{ id: 'a', title: '旧区的表' }] })
  // Moved before the first render, so that the first lists are already stored under the old
  // region's address.
  relay.move(old)
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} onBack={() => {}} />)
  await expect.element(screen.getByText('旧区的表')).toBeVisible()
  relay.lists.mine = [{ id: 'b', title: '新区的表' }]
  relay.move(other)
  await expect.element(screen.getByText('新区的表')).toBeVisible()
  // From here nothing is answered, so the old region's table can only come from what was kept. The
  // relay's address is part of the cache key, which keeps the two regions' lists apart.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  relay.move(old)
  await expect.element(screen.getByText('旧区的表')).toBeVisible()
  await expect.element(screen.getByText('新区的表')).not.toBeInTheDocument()
})

test('a swipe uncovers the button that deletes; a short or a broken one does not', async () => {
  const relay = testRelay({ mine: [{ id: 'a', title: '旧表' }] })
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} onBack={() => {}} />)
  const row = screen.getByRole('button', { name: '旧表' })
  await expect.element(row).toBeVisible()
  const uncovered = () => document.querySelector('[data-open]') !== null
  // 40 pixels are too few and 60 are enough. The cancelled drag below goes the full 60, so there
  // it is the way it ends that keeps the button covered.
  drag(row.element(), -40)
  await settled()
  expect(uncovered()).toBe(false)
  drag(row.element(), -60, 'touchcancel')
  await settled()
  expect(uncovered()).toBe(false)
  drag(row.element(), -60)
  await expect.poll(uncovered).toBe(true)
  // A tap on the row covers the button again, and the row stays in the list for the next drag.
  await userEvent.click(row)
  await expect.poll(uncovered).toBe(false)
  drag(row.element(), -60)
  await expect.poll(uncovered).toBe(true)
  await userEvent.click(screen.getByRole('button', { name: '删除', exact: true }).last())
  relay.troubles.set('DELETE /app/tables/a', 'refused')
  const dialog = screen.getByRole('alertdialog')
  await userEvent.click(dialog.getByRole('button', { name: '删除' }))
  await expect.element(dialog.getByText('不行')).toBeVisible()
  // The relay does delete the table, but the answer is lost and the lists can't be read either, so
  // nothing can confirm it and the dialog stays with a network error.
  relay.troubles.set('DELETE /app/tables/a', 'lost')
  relay.troubles.set('GET /app/tables', 'refused')
  await userEvent.click(dialog.getByRole('button', { name: '删除' }))
  await expect.element(dialog.getByText(/^网络错误/)).toBeVisible()
  // The lists can be read again. A repeated DELETE finds no row and gets a 404 in spite of its
  // "lost" trouble, and the dialog closes all the same.
  relay.troubles.delete('GET /app/tables')
  await userEvent.click(dialog.getByRole('button', { name: '删除' }))
  await expect.element(dialog).not.toBeInTheDocument()
  await expect.element(screen.getByText(/^还没有表格/)).toBeVisible()
})

test('in a group a new one is attached and opened; where that fails, it is not opened, and the next tap goes on with it', async () => {
  // Two tables share a title, so the number of rows has to tell them apart. The third hangs in g2
  // and must not show up in g1, whose list therefore starts out empty.
  const relay = testRelay({
    mine: [{ id: 'a', title: '进货', rows: 12 }],
    sharedOut: [{ id: 'c', title: '进货', rows: 3 }],
    groupTables: [{ id: 'b', title: '别处', conv: 'g2' }],
  })
  let actions: CloudScreenActions | null = null
  const bind = (given: CloudScreenActions | null) => {
    actions = given
  }
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} conv="g1" bindActions={bind} />)
  await expect.element(screen.getByText(/^这个群还没挂表格/)).toBeVisible()
  // One row exists, so the table made next is new1. Making it succeeds and only attaching it
  // fails.
  relay.troubles.set('POST /app/tables/new1/groups', 'refused')
  actions!.create()
  await expect.element(screen.getByText('不行')).toBeVisible()
  expect(relay.asked).not.toContain('GET /app/tables/new1')

  actions!.toggleAttach()
  await userEvent.click(screen.getByRole('button', { name: '进货 12 行 挂进本群' }))
  const question = screen.getByRole('alertdialog', { name: '把「进货」挂进本群?' })
  await expect.element(question).toHaveTextContent('每个人都能查看和修改')
  // Choosing a table only brings up the question; nothing is sent until it is answered.
  expect(relay.asked).not.toContain('POST /app/tables/a/groups')
  await userEvent.click(question.getByRole('button', { name: '挂进本群' }))
  await expect.poll(() => relay.asked).toContain('POST /app/tables/a/groups')
  relay.troubles.clear()
  // Emptied so that the checks below see only what the two taps ask for: attaching new1, which
  // exists since the first try, and no further table.
  relay.asked.length = 0
  // The button around the list is tapped twice.
  for (const tap of [actions!.create, actions!.create]) tap()
  await expect.element(screen.getByText('新的一张')).toBeVisible()
  expect(relay.asked).toContain('POST /app/tables/new1/groups')
  expect(relay.asked).not.toContain('POST /app/tables')
})

test('the one that was made though its answer got lost is opened, and no second is made', async () => {
  const relay = testRelay()
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} onBack={() => {}} />)
  await expect.element(screen.getByText(/^还没有表格/)).toBeVisible()
  // The stub adds new0 and then throws, so only a look at the lists afterwards can reveal that the
  // table was made.
  relay.troubles.set('POST /app/tables', 'lost')
  await userEvent.click(screen.getByRole('button', { name: '新建表格' }))
  await expect.element(screen.getByText('新的一张')).toBeVisible()
  expect(relay.asked.filter((request) => request === 'POST /app/tables')).toHaveLength(1)
})

test('a new one that comes late doesn’t cover what was opened meanwhile', async () => {
  const relay = testRelay({ mine: [{ id: 'a', title: '进货' }] })
  const { give, reply } = heldReply<void>()
  // Holds on to the relay's own stub before it is replaced, so that other requests still pass
  // straight through while a POST waits for give().
  const send = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (init?.method === 'POST') await reply
    return send(url, init)
  })
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} onBack={() => {}} />)
  const create = screen.getByRole('button', { name: '新建表格' })
  await userEvent.click(create)
  await userEvent.click(screen.getByRole('button', { name: '进货' }))
  // This is table a: all single items carry the same title here, and the new one hasn't been made
  // yet.
  await expect.element(screen.getByText('新的一张')).toBeVisible()
  give()
  await settled()
  // The POST did get through after give(), which gives the next check its meaning: new1 was made,
  // yet never opened.
  expect(relay.asked).toContain('POST /app/tables')
  expect(relay.asked).not.toContain('GET /app/tables/new1')
})

test('a failure tells what it is and keeps the list', async () => {
  const relay = testRelay()
  relay.troubles.set('GET /app/docs', 'refused')
  const screen = await show(<CloudDocsScreen ctl={relay.ctl} />)
  await expect.element(screen.getByRole('alert')).toHaveTextContent('不行')
  relay.troubles.clear()
  await userEvent.click(screen.getByRole('button', { name: '重试' }))
  await expect.element(screen.getByText(/^还没有文档/)).toBeVisible()
  relay.troubles.set('POST /app/docs', 'refused')
  await userEvent.click(screen.getByRole('button', { name: '新建文档' }))
  await expect.element(screen.getByRole('alert')).toHaveTextContent('不行')
  // Creating is still refused at this point, so the alert can't have gone because a second try at
  // it succeeded.
  await userEvent.click(screen.getByRole('button', { name: '重试' }))
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument()
})

test('lists that are asked for again take away only their own trouble', async () => {
  const relay = testRelay()
  const lists = cloudListsFor.tables(relay.ctl)
  relay.troubles.set('GET /app/tables', 'refused')
  await lists.reload()
  expect(lists.snapshot().error).toBe('不行')
  relay.troubles.clear()
  await lists.retry()
  expect(lists.snapshot().error).toBe('')
  relay.troubles.set('DELETE /app/tables/a', 'refused')
  await lists.delete('a')
  // The lists load without trouble now, but the refused deletion is another matter and its message
  // has to outlast that.
  await lists.retry()
  expect(lists.snapshot().error).toBe('不行')
})

test('what was deleted or put into a group though the answer got lost isn’t said to have failed', async () => {
  const relay = testRelay({ mine: [{ id: 'a', title: '进货' }] })
  const lists = cloudListsFor.tables(relay.ctl)
  // Both requests are carried out before their answers get lost, so the store has to come to true
  // without having heard a success.
  relay.troubles.set('POST /app/tables/a/groups', 'lost')
  relay.troubles.set('DELETE /app/tables/a', 'lost')
  expect(await lists.attach('a', 'g1')).toBe(true)
  expect(await lists.delete('a')).toBe(true)
  expect(lists.snapshot().error).toBe('')
})

test('whoever has gone back to the group’s chat hears that a table didn’t get there', async () => {
  const relay = testRelay({ mine: [{ id: 'a', title: '进货' }] })
  const lists = cloudListsFor.tables(relay.ctl)
  const screen = await show(<CloudTablesScreen ctl={relay.ctl} conv="g1" />)
  // The notice below names the table by its title, which is known only once the lists are loaded.
  await expect.poll(() => lists.snapshot().lists?.mine).toHaveLength(1)
  relay.troubles.set('POST /app/tables/a/groups', 'refused')
  // Not awaited yet: the screen has to be gone before the refusal is dealt with.
  const attached = lists.attach('a', 'g1')
  await screen.unmount()
  expect(await attached).toBe(false)
  // Looked up on the whole page, because the screen that was rendered is no longer there.
  await expect.element(page.getByRole('status')).toHaveTextContent('进货: 不行')
})

test('one that is shared with others and still there isn’t said to be deleted', async () => {
  const relay = testRelay({ sharedOut: [{ id: 'b', title: '报名' }] })
  const lists = cloudListsFor.tables(relay.ctl)
  // With "unheard" nothing is deleted. "lost" wouldn't do here, as the stub searches only the
  // user's own rows and would answer 404 for b. The table is still among those shared out, so the
  // result must be false.
  relay.troubles.set('DELETE /app/tables/b', 'unheard')
  expect(await lists.delete('b')).toBe(false)
  expect(lists.snapshot().error).toMatch(/^网络错误/)
})
