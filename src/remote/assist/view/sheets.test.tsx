/*
 * Tests the assistance views in a real browser against a relay whose replies each test lays down.
 * Most tests render a sheet or the card, act through the visible buttons, and then check both what
 * the user sees and which requests were sent. New state comes in when a test changes a reply and
 * the view reads again, for instance on a `focus` event. Two tests do without a view and call
 * `beginAssistance` or `openFriendComputer` directly.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { announce } from '#ui/announce.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { beginAssistance } from '../beginAssistance.ts'
import { openFriendComputer } from '../openFriendComputer.ts'
import { RemoteAssistCard } from './RemoteAssistCard.tsx'
import { RemoteAssistCreateSheet } from './RemoteAssistCreateSheet.tsx'
import { RemoteAssistSessionSheet } from './RemoteAssistSessionSheet.tsx'

// Vitest moves this above the imports, so the card gets the mock too and its announcements can be
// counted.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

afterEach(() => void vi.unstubAllGlobals())

const path = '/app/remote-assistance'

/**
 * Seen by `me`, this is somebody else's request for the user's own computer: the user is owner but
 * not creator, so accepting needs a choice.
 */
const request = {
  id: 's',
  direction: 'request',
  state: 'pending',
  creatorUsername: 'lin',
  ownerUsername: 'me',
  controllerUsername: 'lin',
  conv: 'd:lin+me',
  expiresAt: Date.now() + 600_000,
}

const computer = (device: string, online: boolean, platform = 'darwin') => ({
  device,
  name: device,
  online,
  platform,
  client: 'desktop',
})

/**
 * Neither subscription ever fires, so no news is pushed to a view. The tests change `replies`
 * after this call and count on the relay looking them up at each request.
 */
function setUp(replies: Parameters<typeof testRelay>[1]) {
  const relay = testRelay('me', replies)
  const ctl = { ...relay.ctl, changes: { subscribe: () => () => {}, snapshot: () => 0 } }
  return Object.assign(ctl, { onRemoteAssistanceState: () => () => {} }) as unknown as MultiNodeController
}

test('a computer is shared only while it is on, and never another than the chosen one', async () => {
  // Of these three, the Linux one isn't offered, Studio is listed but off, and Office is the first
  // that can be shared, so it is chosen without a tap.
  const replies = {
    [`GET ${path}/s`]: { session: request },
    [`GET ${path}/hosts`]: {
      hosts: [
        computer('Server', true, 'linux'),
        computer('Studio', false),
        computer('Office', true, 'win32'),
      ],
    },
    [`POST ${path}/s/accept`]: vi.fn(() => ({ session: { ...request, state: 'accepted' } })),
  }
  const page = await render(
    <RemoteAssistSessionSheet ctl={setUp(replies)} id="s" conv="d:lin+me" onClose={closeWith(() => {})} />,
  )
  const accept = page.getByRole('button', { name: '同意并共享电脑' })
  await expect.element(page.getByRole('radio', { name: /Office/ })).toBeChecked()
  await expect.element(page.getByRole('radio', { name: /Studio/ })).toBeDisabled()
  await expect.element(page.getByRole('radio', { name: /Server/ })).not.toBeInTheDocument()
  await expect.element(accept).toBeEnabled()

  // The two swap: Studio goes on and Office off. Office stays the chosen one, so the button is
  // disabled although another computer could be shared, until the user picks Studio.
  replies[`GET ${path}/hosts`] = { hosts: [computer('Studio', true), computer('Office', false, 'win32')] }
  window.dispatchEvent(new Event('focus'))
  await expect.element(accept).toBeDisabled()
  await page.getByRole('radio', { name: /Studio/ }).click()
  await accept.click()
  await expect.element(page.getByRole('status')).toHaveTextContent('已接受，等待连接')
  expect(replies[`POST ${path}/s/accept`]).toHaveBeenCalledExactlyOnceWith({ hostDevice: 'Studio' })
})

test('a code leads only to what belongs to this chat', async () => {
  // The friend in this session is `chen`, while the sheet belongs to the chat with Lin. The unused
  // parameter gives the mock a type whose arguments can be checked.
  const join = vi.fn((_: unknown) => ({ session: { ...request, controllerUsername: 'chen' } }))
  const onCreated = vi.fn()
  const ctl = setUp({ [`GET ${path}/hosts`]: { hosts: [] }, [`POST ${path}/join`]: join })
  const page = await render(
    <RemoteAssistCreateSheet
      ctl={ctl}
      peer="Lin"
      peerName="林夏"
      latestId={async () => undefined}
      onClose={closeWith(() => {})}
      onCreated={onCreated}
    />,
  )
  // With no computer at all an invitation can't be sent, yet the way by code stays open.
  await expect.element(page.getByText(/^暂无在线的 Windows 或 Mac 电脑/)).toBeVisible()
  await expect.element(page.getByRole('button', { name: '发送邀请' })).toBeDisabled()
  await page.getByRole('button', { name: '使用协助码' }).click()
  await page.getByLabelText('输入对方分享的协助码').fill(' AB12 ')
  await page.getByRole('button', { name: '查看邀请' }).click()
  await expect.element(page.getByText(/^这个协助码不属于当前私聊/)).toBeVisible()
  // The spaces typed around the code don't reach the relay.
  expect(join).toHaveBeenCalledWith({ code: 'AB12' })
  // Now the friend is `lin`. The sheet was given `Lin`, so the comparison has to ignore case.
  join.mockReturnValue({ session: request })
  await page.getByRole('button', { name: '查看邀请' }).click()
  await expect.poll(() => onCreated.mock.calls.length).toBe(1)
})

/**
 * The controller is still `lin`, so here `me` is both creator and owner and has already named a
 * computer.
 */
const invitation = {
  ...request,
  direction: 'invite',
  creatorUsername: 'me',
  hostDevice: 'Studio',
}

// The number is how many creating requests are expected over two taps, the first of which always
// fails.
test.each([
  ['whose answer was lost isn’t sent again', { session: invitation }, 1],
  ['that the friend has accepted by then isn’t either', { session: { ...invitation, state: 'accepted' } }, 1],
  ['is sent again when the relay has forgotten the one before', 404, 2],
])('an invitation %s', async (_, latest, times) => {
  // The first request gets a 504, as if the relay had worked but its answer was lost; later ones
  // succeed.
  const create = vi.fn<() => number | object>(() => ({ session: invitation })).mockReturnValueOnce(504)
  const onCreated = vi.fn()
  const ctl = setUp({
    [`GET ${path}/hosts`]: { hosts: [computer('Studio', true)] },
    [`GET ${path}/s`]: latest,
    [`POST ${path}`]: create,
  })
  // `latestId` knows of an invitation only after the first request, so the first tap has nothing
  // to find and the second one has to decide by what the relay says about `s`.
  const page = await render(
    <RemoteAssistCreateSheet
      ctl={ctl}
      peer="lin"
      peerName="林夏"
      latestId={async () => (create.mock.calls.length > 0 ? 's' : undefined)}
      onClose={closeWith(() => {})}
      onCreated={onCreated}
    />,
  )
  await page.getByRole('button', { name: '发送邀请' }).click()
  // The second tap must wait for the notice, because the shown error is what marks it as a retry.
  await expect.element(page.getByRole('alert')).toBeVisible()
  await page.getByRole('button', { name: '发送邀请' }).click()
  // Whether found or created anew, the session is handed on once.
  await expect.poll(() => onCreated.mock.calls).toEqual([[expect.objectContaining({ id: 's' })]])
  expect(create).toHaveBeenCalledTimes(times)
})

// Here no try has failed before. A pending invitation is used again without a request, but an
// active one isn't taken as the answer, unlike an accepted one after a lost reply. An unreadable
// one doesn't stand in the way either.
test.each([
  ['still waits isn’t sent again', { session: { ...invitation, state: 'pending' } }, 0],
  [
    'was accepted leaves room for another, which a lost connection needs',
    { session: { ...invitation, state: 'active' } },
    1,
  ],
  ['nobody can read any more leaves room, too', 500, 1],
])('an invitation of an earlier sheet that %s', async (_, earlier, times) => {
  const create = vi.fn(() => ({ session: invitation }))
  const onCreated = vi.fn()
  const ctl = setUp({
    [`GET ${path}/hosts`]: { hosts: [computer('Studio', true)] },
    [`GET ${path}/s`]: earlier,
    [`POST ${path}`]: create,
  })
  const page = await render(
    <RemoteAssistCreateSheet
      ctl={ctl}
      peer="lin"
      peerName="林夏"
      latestId={async () => 's'}
      onClose={closeWith(() => {})}
      onCreated={onCreated}
    />,
  )
  await page.getByRole('button', { name: '发送邀请' }).click()
  await expect.poll(() => onCreated.mock.calls.length).toBe(1)
  expect(create).toHaveBeenCalledTimes(times)
})

test('an invitation that the browser has sent twice is cancelled once, and no earlier one', async () => {
  const cancelled: string[] = []
  // Against the shown invitation, `earlier` expires 300 seconds sooner and `twin` only 0.9
  // seconds, as two sendings of the same request would.
  const expiresAt = { earlier: invitation.expiresAt - 300_000, twin: invitation.expiresAt - 900 }
  const replies: Parameters<typeof testRelay>[1] = {
    [`POST ${path}`]: { session: { ...invitation, id: 'shown' } },
  }
  for (const [id, until] of Object.entries(expiresAt)) {
    const session = { ...invitation, id, expiresAt: until }
    replies[`GET ${path}/${id}`] = { session }
    replies[`POST ${path}/${id}/cancel`] = () => {
      cancelled.push(id)
      return { session: { ...session, state: 'cancelled' } }
    }
  }
  const ctl = setUp(replies)
  const wish = { to: 'lin', direction: 'invite', hostDevice: 'Studio' } as const
  for (const id of Object.keys(expiresAt)) {
    // The finder gives the id only when it is called with something to leave out. Without that it
    // finds nothing, so a new invitation is created each time.
    const { id: shown } = await beginAssistance(ctl, wish, async (besides) => (besides ? id : undefined))
    expect(shown).toBe('shown')
  }
  // `earlier` has its turn first in the loop, so its cancellation would show up in this list
  // beside `twin`.
  await expect.poll(() => cancelled).toEqual(['twin'])
})

test('a phone that has slept since the tap doesn’t ask a friend hours later', async () => {
  // Registered before the clock is replaced, so real time returns even if the test fails.
  onTestFinished(() => void vi.useRealTimers())
  // Only `Date` is replaced; real timers keep running, which the polling assertions need.
  vi.useFakeTimers({ toFake: ['Date'] })
  const create = vi.fn(() => ({ session: invitation }))
  // Three hours, or 10,800,000 ms.
  let sleepMs = 3 * 3_600_000
  const page = await render(
    <RemoteAssistCreateSheet
      ctl={setUp({
        [`GET ${path}/hosts`]: { hosts: [computer('Studio', true)] },
        [`POST ${path}`]: create,
      })}
      peer="lin"
      peerName="林夏"
      latestId={async () => {
        // The jump happens after the call has returned its promise, so the time passes while
        // `beginAssistance` waits.
        await Promise.resolve()
        vi.setSystemTime(Date.now() + sleepMs)
        return undefined
      }}
      onClose={closeWith(() => {})}
      onCreated={() => {}}
    />,
  )
  await page.getByRole('button', { name: '发送邀请' }).click()
  await expect.element(page.getByText('操作未成功，请重试')).toBeVisible()
  // The tap was too long ago by then, so the friend isn't asked at all and the user sees an error
  // instead.
  expect(create).not.toHaveBeenCalled()
  // Without a jump, the same button works again.
  sleepMs = 0
  await page.getByRole('button', { name: '发送邀请' }).click()
  await expect.poll(() => create.mock.calls.length).toBe(1)
})

/**
 * `me` controls, a computer is named and the state is active, which is what `openFriendComputer`
 * demands. `as const` keeps the literal types that its parameter needs.
 */
const active = {
  ...request,
  direction: 'request',
  creatorUsername: 'me',
  ownerUsername: 'lin',
  controllerUsername: 'me',
  state: 'active',
  hostDevice: 'pc',
} as const

test('whoever types on a friend’s computer when that ends doesn’t go on in the chat beneath', () => {
  // Stands for the message field of the chat. Once it loses the focus, the body is the active
  // element, so further keys don't land in it.
  const field = document.body.appendChild(document.createElement('textarea'))
  onTestFinished(() => field.remove())
  field.focus()
  openFriendComputer(active, 'me')
  expect(document.activeElement).toBe(document.body)
})

test('whoever may be connected on another device is asked before that is interrupted', async () => {
  const read = vi.fn(() => ({ session: active }))
  const onClose = vi.fn()
  const page = await render(
    <RemoteAssistSessionSheet
      ctl={setUp({ [`GET ${path}/s`]: read })}
      id="s"
      conv="d:lin+me"
      onClose={closeWith(onClose)}
    />,
  )
  // Connecting raises this question because the session is already `active`; in another state the
  // step would run at once.
  const question = page.getByRole('alertdialog', { name: /另一台设备/ })
  await page.getByRole('button', { name: '连接电脑' }).click()
  await question.getByRole('button', { name: '取消' }).click()
  // The question has to be gone before the button beneath is tapped again.
  await expect.element(question).not.toBeInTheDocument()
  expect(onClose).not.toHaveBeenCalled()
  await page.getByRole('button', { name: '连接电脑' }).click()
  await question.getByRole('button', { name: '仍要连接' }).click()
  // The sheet closes only when the step reports that the computer was opened, so this shows that
  // the answer let it through.
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})

test('why a step failed is told only until the state is another', async () => {
  const agreed = { ...request, state: 'accepted', hostDevice: 'Studio', hostName: 'Studio' }
  const replies: Parameters<typeof testRelay>[1] = {
    [`GET ${path}/hosts`]: { hosts: [computer('Studio', true)] },
    [`GET ${path}/s`]: { session: request },
    // The relay accepts but its reply is lost: the stored session changes, and the caller gets a
    // 504.
    [`POST ${path}/s/accept`]: () => {
      replies[`GET ${path}/s`] = { session: agreed }
      return 504
    },
  }
  const page = await render(
    <RemoteAssistSessionSheet ctl={setUp(replies)} id="s" conv="d:lin+me" onClose={closeWith(() => {})} />,
  )
  await page.getByRole('button', { name: '同意并共享电脑' }).click()
  await expect.element(page.getByText('已接受，等待连接')).toBeVisible()
  // The failure was noted under `pending`. With the state now `accepted` it is out of date, so the
  // user isn't told of an error about a step that worked.
  await expect.element(page.getByText(/504/)).not.toBeInTheDocument()
})

// The number is how many announcements the card should make. Another sheet above doesn't silence
// it; only an element marked with this assistance's id does, as that one has its own `status`
// role.
test.each([
  ['hears that a friend works on their computer now', undefined, 1],
  [
    'hears it whatever lies over the chat',
    <Sheet key="any" title="消息操作" close={closeWith(() => {})}>
      复制
    </Sheet>,
    1,
  ],
  [
    'hears it once from its own sheet',
    <div key="own" role="status" data-assistance="s">
      协助中
    </div>,
    0,
  ],
])('whoever doesn’t see the screen %s', async (_, above, times) => {
  // The mock is shared by all cases, so calls of the case before would be counted.
  vi.mocked(announce).mockClear()
  const agreed = { ...request, state: 'accepted', hostDevice: 'Studio', hostName: 'Studio' }
  const replies: Parameters<typeof testRelay>[1] = { [`GET ${path}/s`]: { session: agreed } }
  const page = await render(
    <>
      <RemoteAssistCard ctl={setUp(replies)} id="s" conv="d:lin+me" onOpen={() => {}} />
      {above}
    </>,
  )
  // The first label must be in place before the state changes, since the card compares with it and
  // stays silent about it.
  await expect.element(page.getByText('已接受，等待连接')).toBeVisible()
  expect(announce).not.toHaveBeenCalled()
  replies[`GET ${path}/s`] = { session: { ...agreed, state: 'active', connectedAt: Date.now() } }
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('lin 正在操作你的电脑')).toBeVisible()
  // With 0 the expected list is empty, so the same line also proves silence.
  expect(vi.mocked(announce).mock.calls).toEqual(Array(times).fill(['lin 正在操作你的电脑 · 协助中']))
})
