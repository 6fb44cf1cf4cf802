import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply } from '#relay/testRelay.ts'
import type { AccountSecurity } from '#shared/account/identity.ts'
import { Listeners } from '#shared/Listeners.ts'
import { announce } from '#ui/announce.ts'
import { AccountSecurityPage } from './AccountSecurityPage.tsx'

// Vitest lifts this above the imports, so the page gets the same mock that the test below
// inspects.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

/**
 * The starting point that tests spread and override, an account with a password and nothing else.
 */
const none: AccountSecurity = {
  hasPassword: true,
  googleLinked: false,
  appleLinked: false,
  phoneBound: false,
}
/**
 * Names match by substring unless `exact` is set. For the fields below, `新密码` would otherwise find
 * `再输一次新密码` too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByRole('textbox', { name, exact: true })

/**
 * Looked up when a request is made, so a test may set or replace an answer after the page has
 * opened. Entries outlast the test that made them; only the login config is set anew each time.
 */
const replies: Record<string, () => Response | Promise<Response>> = {}

beforeEach(() => {
  // The tests find everything by its Chinese text, so the language has to be set before the page
  // renders.
  setLocale('zh')
  replies['/auth/login/config'] = () => Response.json({})
  vi.stubGlobal('fetch', async (url: string) => {
    // Only the path counts, not the host or the query. A path without an entry gets a 500, so an
    // unplanned request meets an error and not a silent success.
    const reply = replies[new URL(url).pathname]
    return reply?.() ?? Response.json({ error: 'unexpected' }, { status: 500 })
  })
})

/**
 * Opens the page for one regime and one set of sign-in ways; `undefined` means that the ways
 * aren't known yet.
 */
async function open(regime: 'mainland' | 'overseas', authMethods: AccountSecurity | undefined) {
  const changes = new Changes()
  const links = new Listeners()
  const ctl = {
    changes,
    changed: changes.tell.bind(changes),
    username: 'ye',
    account: 'ye',
    // The stub parses each address with `new URL`, which throws on a relative one, so the base has
    // to be absolute.
    httpAuth: () => ({ base: 'https://relay.test', token: 't' }),
    fetchHosted: vi.fn(async () => {}),
    onLinkRestored: links.add,
    identity: { regime },
    authMethods,
  }
  // The controller has just the members that these tests need, hence the cast. A page that starts
  // to use another one has to get it above.
  const { unmount } = await render(
    <AccountSecurityPage
      ctl={ctl as unknown as MultiNodeController}
      onBack={() => {}}
      onDeleteAccount={() => {}}
    />,
  )
  // `Object.assign` adds to `ctl` itself and returns it. A copy would break the tests that change
  // `authMethods` afterwards, since the page would never see it.
  return Object.assign(ctl, { restoreLink: () => links.tell(), unmount })
}

test.each([
  ['mainland', { ...none, phoneBound: true }, ['更换', '修改']],
  ['overseas', { ...none, phoneBound: true }, ['更换', '解绑', '修改']],
  ['mainland', none, ['去绑定', '修改']],
  ['overseas', none, ['去绑定', '修改', '添加']],
  ['mainland', { ...none, phoneVerifiedOnly: true }, ['修改']],
  [
    'mainland',
    { ...none, hasPassword: false, phoneBound: true, appleLinked: true },
    ['更换', '设置密码', '解绑'],
  ],
] as const)('an account of the %s with %j can %j', async (regime, methods, actions) => {
  // The expected labels are compared in order, so moving a row of the card fails this test as
  // well.
  await open(regime, methods)
  const card = page.getByRole('region', { name: '登录方式' })
  await expect.element(card.getByText('登录密码')).toBeVisible()
  expect(
    card
      .getByRole('button')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(actions)
})

test.each([
  ['with a number', { phoneBound: true }, 1],
  ['without one, who couldn’t come back', {}, 0],
  ['with a number that lets nobody in', { phoneBound: true, phoneVerifiedOnly: true }, 0],
])('somebody %s is told how a forgotten password is replaced: %j', async (_, methods, times) => {
  await open('mainland', { ...none, ...methods })
  // `elements()` doesn't wait. Without this line the cases that expect 0 would pass on a page that
  // hasn't rendered yet.
  await expect.element(page.getByText('登录密码')).toBeVisible()
  expect(page.getByText(/退出登录/).elements()).toHaveLength(times)
})

test('ways to sign in that are not known are asked for again', async () => {
  const ctl = await open('mainland', undefined)
  // Set after the page has opened, so it serves the next call, the one that the retry makes. The
  // new value is in place before `changed()` tells the listeners, who would otherwise read the old
  // one.
  ctl.fetchHosted.mockImplementationOnce(async () => {
    ctl.authMethods = none
    ctl.changed()
  })
  await button('重试').click()
  await expect.element(button('去绑定')).toBeVisible()
})

test('what can be added is asked for again when the connection is back', async () => {
  const config = vi.fn(() => Response.json({}, { status: 503 }))
  replies['/auth/login/config'] = config
  const { restoreLink } = await open('overseas', none)
  // The first request has to be out before the link returns, or the second couldn't be put down to
  // the link.
  await vi.waitFor(() => expect(config).toHaveBeenCalledTimes(1))
  restoreLink()
  await vi.waitFor(() => expect(config).toHaveBeenCalledTimes(2))
})

test('a half-typed number outlives its sheet, a password does not', async () => {
  await open('overseas', { ...none, phoneBound: true })
  // Buttons of several rows can share a label; the description tells which way to sign in this one
  // belongs to.
  await expect.element(button('修改')).toHaveAccessibleDescription('登录密码')
  await button('更换').click()
  await field('新手机号').fill('1380013')
  await field('当前登录密码').fill('secret')
  await button('关闭').click()
  await button('更换').click()
  await expect.element(field('新手机号')).toHaveValue('1380013')
  await expect.element(field('当前登录密码')).toHaveValue('')
})

test('a number that is gone is no failure, though the browser asked twice and the second time was refused', async () => {
  const ctl = await open('overseas', { ...none, phoneBound: true })
  // Unbinding and refusing in one answer gives the state after two requests, of which the first
  // got through and the second found no number left.
  replies['/account/phone/unbind'] = () => {
    ctl.authMethods = none
    return Response.json({ error: '没有绑定手机号' }, { status: 409 })
  }
  await button('解绑').click()
  await field('当前登录密码').fill('12345678')
  // The page behind has a button of the same name, so the search is limited to the dialog.
  await page.getByRole('dialog').getByRole('button', { name: '解绑', exact: true }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a sheet stays until there is an answer, and a refusal leaves what was typed', async () => {
  await open('overseas', { ...none, phoneBound: true })
  // The reply stays pending until `give` is called, which leaves time to press close in between.
  const { reply, give } = heldReply<Response>()
  replies['/account/phone/unbind'] = () => reply
  await button('解绑').click()
  await field('当前登录密码').fill('12345678')
  await page.getByRole('dialog').getByRole('button', { name: '解绑', exact: true }).click()
  // This press must have no effect: the field checked at the end belongs to the sheet and has to
  // keep its text.
  await button('关闭').click()
  give(Response.json({ error: '密码不对' }, { status: 400 }))
  await expect.element(page.getByRole('alert')).toHaveTextContent('密码不对')
  await expect.element(field('当前登录密码')).toHaveValue('12345678')
})

test('a link is removed after a question, and a refusal leaves it', async () => {
  await open('overseas', { ...none, googleLinked: true })
  replies['/account/google/unbind'] = () => Response.json({ error: '这是最后一种登录方式' }, { status: 409 })
  await button('解绑').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '解绑' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('这是最后一种登录方式')
  // The refusal has to release the button, or the second try below couldn't start.
  await expect.element(button('解绑')).toBeEnabled()
  replies['/account/google/unbind'] = () => Response.json({ ok: true })
  await button('解绑').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '解绑' }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('已解绑 Google')
  // The refusal of the first try mustn't stay beside the success of the second.
  expect(page.getByRole('alert').query()).toBeNull()
})

test.each([
  ['解绑', ['当前登录密码'], '解绑', '/account/phone/unbind', '手机号已解绑'],
  ['修改', ['当前密码', '新密码', '再输一次新密码'], '确认', '/account/password', '密码已更新。'],
])(
  'what the sheet behind "%s" has done is told below, and the sheet goes',
  async (open_, fields, press, path, told) => {
    await open('overseas', { ...none, phoneBound: true })
    replies[path] = () => Response.json({ ok: true })
    await button(open_).click()
    // A locator is looked up anew at each use, so this one can be made once and still show later
    // that the sheet has gone.
    const sheet = page.getByRole('dialog')
    // One value fills every field, which also makes the new password and its repetition agree.
    for (const name of fields) await field(name).fill('12345678')
    await sheet.getByRole('button', { name: press, exact: true }).click()
    await expect.element(page.getByRole('status')).toHaveTextContent(told)
    await expect.element(sheet).not.toBeInTheDocument()
    expect(announce).toHaveBeenCalledWith(told)
  },
)

test.each([
  ['Google', { googleLinked: true }, '/account/google/unbind', '已解绑 Google'],
  ['a phone number', { phoneBound: true }, '/account/phone/unbind', '手机号已解绑'],
])('%s that was removed without an answer is told as removed', async (_, way, path, told) => {
  const ctl = await open('overseas', { ...none, ...way })
  // `fetchHosted` reports the way as gone only from the moment the request arrives. The 502 leaves
  // the outcome open, so the page can learn of the success only by asking for the account again.
  replies[path] = () => {
    ctl.fetchHosted.mockImplementation(async () => {
      ctl.authMethods = none
      ctl.changed()
    })
    return Response.json({}, { status: 502 })
  }
  await button('解绑').click()
  if ('phoneBound' in way) await field('当前登录密码').fill('12345678')
  // Removing a phone number takes a password and so opens a sheet; removing a link only asks a
  // question, which is an `alertdialog`.
  const question = page.getByRole('phoneBound' in way ? 'dialog' : 'alertdialog')
  await question.getByRole('button', { name: '解绑', exact: true }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent(told)
  expect(page.getByRole('alert').query()).toBeNull()
})

test('whoever leaves while a link is being removed hears that it is still there', async () => {
  const { unmount } = await open('overseas', { ...none, googleLinked: true })
  const { reply, give } = heldReply<Response>()
  replies['/account/google/unbind'] = () => reply
  await button('解绑').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '解绑' }).click()
  // The disabled button shows that the removal is under way, so the page is left during the
  // request and not before it.
  await expect.element(button('解绑')).toBeDisabled()
  await unmount()
  give(Response.json({ error: '这是最后一种登录方式' }, { status: 409 }))
  // The page has been unmounted by now, so the refusal has to appear in a status that outlives it,
  // and it names the action because its context is gone.
  await expect.element(page.getByRole('status')).toHaveTextContent('解绑 Google: 这是最后一种登录方式')
})
