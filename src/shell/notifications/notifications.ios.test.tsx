/*
 * Runs followMessaging and logout against a simulated iPhone and a test relay, and checks which
 * notifications are left on the phone. Pushes are put in as if the system had delivered them, and
 * the app's own notices go through the background service. The withdrawals run on promises that
 * nothing returns to the test, so the expectations poll.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

/**
 * Comes before the dynamic imports below, because static ones would be evaluated ahead of this
 * call and so load their modules before the phone is there.
 */
const phone = playPhone('ios', '')
const { messagingFor } = await import('#im/data/Messaging.ts')
const { removeDeliveredPushes } = await import('#platform/plugins/pushNotifications.ts')
const { Changes } = await import('#relay/changes.ts')
const { testRelay } = await import('#relay/testRelay.ts')
const { showNativeNotification, shownNotifications } = await import('#platform/plugins/backgroundService.ts')
const { logout } = await import('../session/logout.ts')
const { createMessagingCounts, followMessaging } = await import('./messaging.ts')
type MultiNodeController = import('#relay/multiNodeController.ts').MultiNodeController

/**
 * Object.assign lays these over the controller of testRelay. The one Changes is shared by the
 * tests that follow messaging, so each has to call stop, or its subscription would live on into
 * the next.
 */
const background = {
  backgroundSocketUrl: () => undefined,
  backgroundApiAuth: () => undefined,
  changes: new Changes(),
  hosts: [],
}
const tr = (text: string) => text

const deliver = (...notices: object[]) => {
  // The id is the data as text, so two notices with equal data would share one.
  for (const data of notices) phone.emit('PushNotifications', 'delivered', { id: JSON.stringify(data), data })
}

/** The data of all that the phone shows. */
async function delivered() {
  const shown: unknown[] = []
  // Answering false keeps each notice, which turns the removal into a mere reading.
  await removeDeliveredPushes((data) => {
    shown.push(data)
    return false
  })
  return shown
}

test('a friend request that was answered, or a message that was read, elsewhere while the app was closed leaves no notification', async () => {
  const chat = { kind: 'direct', lastSeq: 1 }
  const { ctl: signIn } = testRelay('demo', {
    'GET /app/im/friends': { friends: [], incoming: [] },
    'GET /app/im/conversations': {
      conversations: [
        { ...chat, id: 'd:1', peer: 'lin', unread: 1 },
        { ...chat, id: 'd:2', peer: 'chen', unread: 0 },
      ],
    },
  })
  const ctl = Object.assign(signIn, background) as unknown as MultiNodeController
  // These two stay: d:1 still has an unread message, and the attention notice isn't about
  // messages, although its conversation d:2 is read. The other two for d:2 go with its unread of
  // 0, and Ming's request goes because incoming is empty.
  const stay = [{ route: 'im:d:1' }, { attention: { host: 'mac', id: 'q' }, conv: 'd:2' }]
  deliver({ friendRequest: { from: 'Ming' } }, ...stay, { route: 'im:d:2' }, { conv: 'd:2' })
  const stop = followMessaging(ctl, messagingFor(ctl), createMessagingCounts(ctl, tr), tr)
  await expect.poll(delivered).toEqual(stay)
  stop()
})

test('a request for an AI colleague that was answered while the app was closed leaves no notification', async () => {
  // g:3 is missing here, so the fetch below answers 503 for it and its notification has to stay.
  const tasks: Record<string, object[]> = { 'g:1': [{ status: 'running' }], 'g:2': [{ canApprove: true }] }
  const { ctl: signIn, tellStatus } = testRelay('demo', {})
  vi.stubGlobal('fetch', async (url: string) => {
    const active = tasks[new URL(url).searchParams.get('conv') ?? '']
    return new Response(JSON.stringify({ active }), { status: active ? 200 : 503 })
  })
  for (const conv of ['g:1', 'g:2', 'g:3'])
    await showNativeNotification('小满', '点开看看', `im-appr-${conv}`)
  const ctl = Object.assign(signIn, background) as unknown as MultiNodeController
  const stop = followMessaging(ctl, messagingFor(ctl), createMessagingCounts(ctl, tr), tr)
  // followMessaging asks about shown requests when the link comes up, not when it starts, so the
  // test has to bring it online.
  tellStatus('online')
  await expect.poll(() => shownNotifications('im-appr-').toSorted()).toEqual(['g:2', 'g:3'])
  stop()
})

test('what an AI colleague has answered doesn’t count any more once the colleague is given up', async () => {
  const chat = { id: 'p:mia', kind: 'colleague-private', colleagueId: 'mia', lastSeq: 2, unread: 2 }
  const {
    ctl: signIn,
    replies,
    tellColleagues,
  } = testRelay('demo', {
    'GET /app/im/conversations': { conversations: [chat] },
    'GET /app/colleagues': { colleagues: [{ id: 'mia', name: '小满' }] },
  })
  const ctl = Object.assign(signIn, background) as unknown as MultiNodeController
  const counts = createMessagingCounts(ctl, tr)
  const stop = followMessaging(ctl, messagingFor(ctl), counts, tr)
  await expect.poll(() => counts.snapshot()).toEqual({ count: 2, view: 'chats' })
  // The conversation keeps its 2 unread messages. The count falls to 0 because the roster no
  // longer has mia and the chats are counted again, not because anything was read.
  replies['GET /app/colleagues'] = { colleagues: [] }
  tellColleagues()
  await expect.poll(() => counts.snapshot()).toEqual({ count: 0, view: undefined })
  stop()
})

test('whoever signs out leaves no notification to the next who holds the phone', async () => {
  const { ctl } = testRelay('demo', { 'POST /logout': {} })
  deliver({ route: 'im:d:2' }, { attention: { host: 'mac', id: 'q' } })
  await showNativeNotification('林夏', '发来新消息,点开查看', 'im-d:2')
  logout(Object.assign(ctl, { close: () => {} }))
  await expect.poll(delivered).toEqual([])
  // The app's own notice is checked by the call that reaches the plugin, the pushes above by the
  // list of what is delivered.
  const withdrawn = { plugin: 'BackgroundService', method: 'cancelNotify', request: { tag: 'im-d:2' } }
  await expect.poll(() => phone.calls).toContainEqual(withdrawn)
})
