import { type ReactNode, useEffect, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { SessionPanels } from '#agent/sessions/SessionPanel.ts'
import { VoiceCallContext } from '#calls/ui/voiceCall.ts'
import { deliverMiniappDeepLink, takeMiniappDeepLink } from '#miniapps/host/deepLinks.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { openAttendanceFromPush, openAttentionRoute, queueIosPushRoute } from '#shared/pendingRoutes.ts'
import { dispatchBack, useBackHandler, useOverlayOpen } from '#ui/layers/back.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { openRoom, openRooms } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import { MainTabShell } from './MainTabShell.tsx'

// vitest lifts this call above the file's imports, so FetchedScreen has to be imported inside the
// factory. Chat, Sessions and Me are named only inside loaders, which run once a screen is wanted.
vi.mock('./screens.ts', async () => {
  const { FetchedScreen } = await import('#ui/panes/Fetched.tsx')
  return {
    assistantMainChat: new FetchedScreen(async () => Chat),
    cloudLastChat: new FetchedScreen(async () => () => null),
    hostSessionList: new FetchedScreen(async () => Sessions),
    colleagueDirectory: new FetchedScreen(async () => () => null),
    colleagueChat: new FetchedScreen(async () => () => null),
    mobileIm: new FetchedScreen(async () => () => null),
    claudeTab: new FetchedScreen(async () => () => null),
    hostedChatTab: new FetchedScreen(async () => () => null),
    meTab: new FetchedScreen(async () => Me),
    // The shell calls these from timers one second after a start; here they must exist but have
    // nothing to fetch.
    prepareScreens: () => {},
    prepareAssistant: () => {},
  }
})

/**
 * Gets the device each time Chat's effect runs. A conversation that is kept while other tabs show
 * leaves exactly one call.
 */
const mounted = vi.fn()

interface ChatProps {
  host: HostRow
  sessionId?: string
  paused: boolean
  bottom: ReactNode
  onBack: () => void
}

/**
 * The draft lives in component state alone, so it survives only as long as this instance stays
 * mounted. That is what the tests check with 周报.
 */
function Chat({ host, paused, bottom, onBack }: ChatProps) {
  const [draft, setDraft] = useState('')
  const [sheet, setSheet] = useState(false)
  // Reports the sheet as an overlay without drawing one, which is enough to make the tab bar hide.
  useOverlayOpen(sheet)
  // The mock returns undefined, so there is no cleanup. The effect runs again only for another
  // device or a new mount.
  useEffect(() => mounted(host.device), [host.device])
  return (
    <section aria-label={`与${host.name}对话`} data-paused={paused}>
      <textarea aria-label="草稿" value={draft} onChange={(event) => setDraft(event.target.value)} />
      <button type="button" onClick={() => setSheet(!sheet)}>
        面板
      </button>
      <button type="button" onClick={onBack}>
        全部助理
      </button>
      <div className="agent-chat-dock">{bottom}</div>
    </section>
  )
}

interface SessionsProps {
  host: HostRow
  panels: SessionPanels
  onBack: () => void
}

/**
 * Shows the kind of the topmost panel, the last in `open`, so a test can see what the shell's
 * panel store holds.
 */
function Sessions({ host, panels, onBack }: SessionsProps) {
  const panel = useStore(panels, ({ open }) => open.at(-1))
  // One Back undoes one step: first the topmost panel closes, and only with none left is the list
  // of computers asked for. Returning true claims the request, so no other handler gets it.
  useBackHandler(() => {
    if (panel) panels.close(panel)
    else onBack()
    return true
  })
  return (
    <section aria-label={`${host.name}的对话`}>
      <button type="button" onClick={() => panels.open({ kind: 'chat', id: 's1' })}>
        打开一段
      </button>
      {panel && <p>{panel.kind}</p>}
    </section>
  )
}

/**
 * Counts the renders of Me, not its mounts, so even a needless redraw shows.
 */
const drawn = vi.fn()

function Me() {
  drawn()
  return <h1>账号</h1>
}

/**
 * The tests lean on this mix: two computers online and one offline give the counts 2 and 1, and
 * the first, mac, is the assistant that opens when no other is stored as the usual one.
 */
const computers: HostRow[] = [
  {
    device: 'mac',
    name: '书房台式机',
    online: true,
    client: 'desktop',
    platform: 'darwin',
    version: '3.8.2',
  },
  { device: 'pc', name: '办公笔记本', online: true, client: 'desktop', platform: 'win32' },
  { device: 'nas', name: '仓库', online: false, client: 'cli', platform: 'linux' },
]

/**
 * Fills the primary region's fields directly, so the shell finds a list of hosts without any
 * connection. Pass an empty list to let the hosts arrive later in the test.
 */
function signedIn(hosts = computers) {
  const ctl = new MultiNodeController()
  const region = ctl.primary
  region.hosts = hosts
  region.hostsSeen = true
  region.status = 'online'
  return ctl
}

/**
 * A call that is already running, so that a test can count how often the shell asks it to shrink.
 */
const calls = { active: true, start: vi.fn(), restore: vi.fn(), minimize: vi.fn(), asks: vi.fn() }

/**
 * The fixed box gives the shell the full viewport, which the checks of positions and heights need.
 */
const show = (ctl = signedIn()) =>
  render(
    <div className="app" style={{ position: 'fixed', inset: 0 }}>
      <VoiceCallContext value={calls}>
        <MainTabShell ctl={ctl} />
      </VoiceCallContext>
    </div>,
  )

// The shell reads its last tab and usual assistant from local storage, so a leftover would change
// where the next test starts. 390 pixels give one column; tests for two columns set 1024
// themselves.
beforeEach(async () => {
  localStorage.clear()
  vi.clearAllMocks()
  await page.viewport(390, 844)
})
afterEach(() => localStorage.clear())

/**
 * Panes that are kept can leave several bars in the document at once. Only those really visible
 * count, and the option also rules out bars hidden by the CSS visibility property.
 */
const bar = () =>
  [...document.querySelectorAll('.tabbar')].filter((element) =>
    element.checkVisibility({ visibilityProperty: true }),
  )

// 我的 is chosen twice with 代码 in between. One call of `drawn` means that neither leaving nor
// returning rendered the screen again.
test('a tab is drawn once, however often others are chosen', async () => {
  const screen = await show()
  const tab = (name: string) => screen.getByRole('navigation').getByRole('button', { name })
  for (const name of ['我的', '代码', '我的']) await tab(name).click()
  await expect.element(screen.getByRole('heading', { name: '账号' })).toBeVisible()
  expect(drawn).toHaveBeenCalledOnce()
})

// Two levels lie above the computers, the sessions and a panel in them, so two Back requests are
// needed. Focus has to follow in both directions.
test('a computer opens its sessions, from which Back leads to the computers step by step', async () => {
  const ctl = signedIn()
  const screen = await show(ctl)
  await expect.element(screen.getByRole('heading', { name: '我的工作空间' })).toBeVisible()
  const row = screen.getByRole('button', { name: /^办公笔记本/ })
  await row.click()
  const sessions = screen.getByRole('region', { name: '办公笔记本的对话' })
  await expect.element(sessions).toBeVisible()
  // The focused element must hold the sessions. The body would pass that check too, hence the next
  // line.
  expect(document.activeElement!.contains(sessions.element())).toBe(true)
  expect(document.activeElement).not.toBe(document.body)
  expect([ctl.host, bar().length]).toEqual(['pc', 0])

  await screen.getByRole('button', { name: '打开一段' }).click()
  await expect.element(screen.getByText('chat', { exact: true })).toBeVisible()
  expect(dispatchBack()).toBe(true)
  await expect.element(screen.getByText('chat', { exact: true })).not.toBeInTheDocument()
  expect(dispatchBack()).toBe(true)
  await expect.element(screen.getByRole('heading', { name: '我的工作空间' })).toBeVisible()
  // Focus returns to the row that was tapped, so a keyboard user goes on from the same place.
  await expect.element(row).toHaveFocus()
  expect(bar()).toHaveLength(1)
})

// In one column the sessions cover the computers at once; here the computers stay until a session
// is opened. Each tab keeps its own place, and ctl.host changes with the tab: pc, then mac, then
// pc again.
test('in two columns a session takes the place of the computers, and the tabs leave it as it is', async () => {
  await page.viewport(1024, 768)
  const ctl = signedIn()
  const screen = await show(ctl)
  await screen.getByRole('button', { name: /^办公笔记本/ }).click()
  await expect.element(screen.getByRole('heading', { name: '我的工作空间' })).toBeVisible()
  await screen.getByRole('button', { name: '打开一段' }).click()
  // A role query skips hidden elements by default. includeHidden lets it find the heading that is
  // expected to be hidden.
  const computers = screen.getByRole('heading', { name: '我的工作空间', includeHidden: true })
  await expect.element(computers).not.toBeVisible()

  const tab = (name: string) => screen.getByRole('button', { name, exact: true }).click()
  await tab('助理')
  await expect.element(screen.getByRole('region', { name: '与书房台式机对话' })).toBeVisible()
  expect(ctl.host).toBe('mac')
  await tab('代码')
  await expect.element(screen.getByText('chat', { exact: true })).toBeVisible()
  expect(ctl.host).toBe('pc')
  // Choosing the tab that is already selected leads to its start, so the session closes and the
  // empty pane asks for a computer.
  await tab('代码')
  await expect.element(screen.getByText('选一台电脑')).toBeVisible()
})

test('the tabs leave the conversation with an assistant as it is', async () => {
  localStorage.setItem('tovra.lastTab', 'workspace')
  const screen = await show()
  await expect.element(screen.getByRole('region', { name: '与书房台式机对话' })).toBeVisible()
  // The one visible bar must sit inside the composer's dock, not float over the panes.
  expect(bar().map((element) => element.parentElement?.className)).toEqual(['agent-chat-dock'])
  await screen.getByLabelText('草稿').fill('周报')

  await screen.getByRole('button', { name: '我的', exact: true }).click()
  await expect.element(screen.getByRole('heading', { name: '账号' })).toBeVisible()
  // The conversation is still in the document while 我的 shows, but it is told to pause.
  expect(document.querySelector('section[data-paused]')?.getAttribute('data-paused')).toBe('true')
  expect(bar()).toHaveLength(1)

  await screen.getByRole('button', { name: '助理', exact: true }).click()
  await expect.element(screen.getByLabelText('草稿')).toHaveValue('周报')
  expect(mounted.mock.calls).toEqual([['mac']])
  expect(localStorage.getItem('tovra.lastTab')).toBe('workspace')
})

test('Back leads from the list of assistants into the conversation again', async () => {
  localStorage.setItem('tovra.lastTab', 'workspace')
  const screen = await show()
  await screen.getByRole('button', { name: '全部助理' }).click()
  await expect.element(screen.getByRole('heading', { name: '我的助理' })).toBeVisible()
  expect(bar()).toHaveLength(0)
  expect(dispatchBack()).toBe(true)
  await expect.element(screen.getByRole('region', { name: '与书房台式机对话' })).toBeVisible()
  // The conversation is the outermost place here: no handler takes this request, and dispatchBack
  // says so.
  expect(dispatchBack()).toBe(false)
})

// The stored choice is pc, but only mac has arrived when the shell must decide. The remembered
// list of the intl region still names pc, so pc opens, and the stored choice isn't overwritten
// with mac.
test('the usual assistant opens although the region of another computer answers first', async () => {
  const [mac, pc] = computers
  localStorage.setItem('tovra.lastTab', 'workspace')
  localStorage.setItem('tovra.assistantDefault', 'pc')
  localStorage.setItem('tovra.hosts', JSON.stringify({ user: '', hosts: { intl: [pc] } }))
  const ctl = signedIn([])
  // Every region has a connection and still owes its list, so an empty list can't be taken for the
  // final answer.
  for (const region of ctl.regions())
    Object.assign(region, { conn: { url: 'wss://r', token: 't', deviceId: 'd' }, hostsSeen: false })
  const screen = await show(ctl)
  Object.assign(ctl.primary, { hosts: [mac], hostsSeen: true })
  // Object.assign only sets fields. This call passes the news on to whoever is subscribed.
  ctl.primary.changed()
  await expect.element(screen.getByRole('region', { name: '与办公笔记本对话' })).toBeVisible()
  expect(localStorage.getItem('tovra.assistantDefault')).toBe('pc')
})

test('a request that a notification names is not hidden by small apps', async () => {
  const screen = await show()
  openRoom({ room: 'miniapps' })
  const apps = screen.getByRole('dialog', { name: '小程序' })
  await expect.element(apps).toBeVisible()
  openAttentionRoute('attention:mac:q1')
  await expect.element(apps).not.toBeInTheDocument()
})

test('nor by a question that was left open, which ends with a no', async () => {
  const screen = await show()
  // The signal is never aborted, so only the route can end the question. `answer` then resolves to
  // false, and its asker isn't left waiting.
  const answer = confirmDialog({ message: '删除这篇？', until: new AbortController().signal })
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  openAttentionRoute('attention:mac:q1')
  await expect.element(screen.getByRole('dialog', { name: '处理请求' })).toBeVisible()
  expect(await answer).toBe(false)
})

// The route arrives before anything is rendered, so it has to be kept until the shell mounts and
// picks it up.
test('a request that was tapped on the watch before the app had started opens', async () => {
  openAttentionRoute('attention:mac:q1')
  const screen = await show()
  await expect.element(screen.getByRole('dialog', { name: '处理请求' })).toBeVisible()
})

// Three routes arrive in turn. The first two each shrink the call once, giving counts of 1 and 2,
// and the third has to close the inbox that the second opened.
test('a call and the inbox make room for what a notification names', async () => {
  const ctl = signedIn()
  vi.spyOn(ctl, 'httpAuth').mockReturnValue({ base: 'https://relay.example.org', token: 't' })
  const screen = await show(ctl)
  await expect.element(screen.getByRole('heading', { name: '我的工作空间' })).toBeVisible()
  expect(calls.minimize).not.toHaveBeenCalled()
  queueIosPushRoute('code:pc:s1')
  await expect.element(screen.getByRole('region', { name: '办公笔记本的对话' })).toBeVisible()
  expect(calls.minimize).toHaveBeenCalledTimes(1)
  openAttentionRoute('attention:mac:q1')
  // There is no wait before this check: the call must shrink within openAttentionRoute itself.
  expect(calls.minimize).toHaveBeenCalledTimes(2)
  const inbox = screen.getByRole('dialog', { name: '处理请求' })
  await expect.element(inbox).toBeVisible()
  queueIosPushRoute('code:pc:s2')
  await expect.element(inbox).not.toBeInTheDocument()
})

test('they make room for a small app that an address opens, too', async () => {
  const screen = await show()
  openAttentionRoute('attention:mac:q1')
  const inbox = screen.getByRole('dialog', { name: '处理请求' })
  await expect.element(inbox).toBeVisible()
  // The request above shrank the call already. With the count back at zero, the single call
  // expected below belongs to the address.
  calls.minimize.mockClear()
  deliverMiniappDeepLink(`https://${import.meta.env.VITE_WEB_DOMAIN}/miniapps/app-12345`)
  // Nobody is signed in who could open it.
  takeMiniappDeepLink()
  await expect.element(inbox).not.toBeInTheDocument()
  expect(calls.minimize).toHaveBeenCalledOnce()
})

// One route for each way in: a conversation, a request and a day of attendance. All three must
// close the pet's panel.
test.each([
  ['a conversation in the same tab', 'code:pc:s1'],
  ['a request', 'attention:mac:q1'],
  ['a day of attendance', 'oa-att:org-1:2026-12-24'],
])('what the pet has open makes room for %s that a notification names', async (_, route) => {
  const ctl = signedIn()
  ctl.primary.account = 'account-1'
  // The account in the token's payload matches ctl.primary.account, and the padding signs of
  // base64 are dropped.
  const token = `${btoa(JSON.stringify({ sub: 'account-1', sid: 's1' }))}.proof`.replaceAll('=', '')
  vi.spyOn(ctl, 'httpAuth').mockReturnValue({ base: 'https://relay.example.org', token })
  const screen = await show(ctl)
  await screen.getByRole('button', { name: /^桌宠/ }).click()
  const panel = screen.getByRole('dialog', { name: '桌宠' })
  await expect.element(panel).toBeVisible()
  // Each function says whether the route is its own. 'code:pc:s1' is refused by the first two and
  // so ends up in the queue.
  if (!openAttentionRoute(route) && !openAttendanceFromPush(route)) queueIosPushRoute(route)
  await expect.element(panel).not.toBeInTheDocument()
  // The store of open rooms belongs to the module, not to the rendered tree, so a room left open
  // would show up in the next case.
  openRooms.closeAll()
})

// The rename sheet belongs to the list. It must step back when a conversation opens beside the
// list, and return with its text when the list is asked for again.
test('a sheet over the list stands behind the conversation that a notification opens beside it', async () => {
  await page.viewport(1024, 768)
  localStorage.setItem('tovra.lastTab', 'workspace')
  const ctl = signedIn()
  vi.spyOn(ctl, 'httpAuth').mockReturnValue({ base: 'https://relay.example.org', token: 't' })
  const screen = await show(ctl)
  await expect.element(screen.getByRole('region', { name: '与书房台式机对话' })).toBeVisible()
  await screen.getByRole('button', { name: /^电脑操作 · 办公笔记本/ }).click()
  await screen.getByRole('menuitem', { name: '改名' }).click()
  const name = screen.getByRole('dialog').getByRole('textbox')
  await name.fill('客厅')
  // Both routes name mac, one with session s1 and one with workspace-main. Each round ends at the
  // list with the sheet showing, which is where the next begins.
  for (const route of ['workspace:mac:s1', 'workspace:mac:workspace-main']) {
    queueIosPushRoute(route)
    // The role query doesn't see hidden elements, so this passes for a sheet that is only hidden.
    // The text found again below shows that nothing typed was lost.
    await expect.element(name).not.toBeInTheDocument()
    await screen.getByRole('button', { name: '全部助理' }).click()
    await expect.element(name).toHaveValue('客厅')
  }
})

test('a sheet hides the tab bar, and the composer above it stays in place', async () => {
  localStorage.setItem('tovra.lastTab', 'workspace')
  const screen = await show()
  // The dock's height includes the bar. An equal height before and after means that the hidden bar
  // keeps its space and the composer doesn't jump.
  const dock = () => document.querySelector('.agent-chat-dock')!.getBoundingClientRect().height
  await expect.element(screen.getByLabelText('草稿')).toBeVisible()
  const before = dock()
  await screen.getByRole('button', { name: '面板' }).click()
  await expect.poll(bar).toHaveLength(0)
  expect(dock()).toBe(before)
})

// Widening the window while a draft is typed must not mount the conversation anew, or 周报 would be
// gone.
test('in two columns list and conversation stand side by side, and outlive the change', async () => {
  localStorage.setItem('tovra.lastTab', 'workspace')
  const screen = await show()
  await screen.getByLabelText('草稿').fill('周报')
  await page.viewport(1024, 768)
  await expect.element(screen.getByRole('heading', { name: '我的助理' })).toBeVisible()
  await expect.element(screen.getByLabelText('草稿')).toHaveValue('周报')

  await screen.getByRole('button', { name: /^书房台式机/ }).click()
  // Choosing the assistant that is already open mounts nothing: there is still the one call for
  // mac.
  expect(mounted.mock.calls).toEqual([['mac']])
  await screen.getByRole('button', { name: /^办公笔记本/ }).click()
  await expect.element(screen.getByRole('region', { name: '与办公笔记本对话' })).toBeVisible()
  // In a window 1024 pixels wide, a right edge below 380 means that the bar has moved into the
  // list's column.
  expect(bar()[0]!.getBoundingClientRect().right).toBeLessThan(380)

  await screen.getByRole('button', { name: '代码', exact: true }).click()
  await expect.element(screen.getByText('选一台电脑')).toBeVisible()
})

test('computers are grouped, counted and found', async () => {
  const screen = await show()
  await expect.element(screen.getByText('2 台', { exact: true })).toBeVisible()
  await expect.element(screen.getByText('仓库')).not.toBeInTheDocument()
  // 仓库 matches by its platform, linux, although the query has a capital and a space in it. The
  // search also reaches computers that are offline.
  await screen.getByRole('searchbox').fill('Lin ux')
  await expect.element(screen.getByText('仓库')).toBeVisible()
  await expect.element(screen.getByText('书房台式机')).not.toBeInTheDocument()
  await screen.getByRole('searchbox').fill('没有的')
  await expect.element(screen.getByText(/没有匹配的电脑/)).toBeVisible()
  await screen.getByRole('button', { name: '清除搜索' }).click()
  // With the search cleared, offline computers are folded away again behind a button that counts
  // them.
  await screen.getByRole('button', { name: '离线设备 · 1' }).click()
  await expect.element(screen.getByText('仓库')).toBeVisible()
})
