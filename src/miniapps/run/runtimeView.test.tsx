/*
 * Runs the whole view in a real browser with app pages from the sandbox, and uses it as a person
 * would: through buttons, menus, frames and Back. Each test opens an app with its own session and
 * client answers, then follows what is on the screen and what the client and the callbacks were
 * told. Because frames and layers appear with a delay, most steps wait for an element before they
 * act on it.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { commands, page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { parseMiniAppShareUri } from '#shared/miniapps/share.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { MiniAppRuntimeView, type MiniAppRuntimeViewProps } from './MiniAppRuntimeView.tsx'
import { app, launch, noteClient } from './testLaunch.ts'

// The app's own page speaks the language of whoever uses it.
beforeAll(() => setLocale('zh'))

/** Opens an app of the sandbox, whose pages need nobody to be signed in. */
async function open(
  name: string,
  session: Partial<MiniAppLaunch> = {},
  {
    client: answers = {},
    ...props
  }: { client?: Partial<MiniAppClient> } & Partial<Omit<MiniAppRuntimeViewProps, 'client'>> = {},
) {
  const path = `/app/miniapp-runtime/${name}/index.html?nonce=${launch.bridgeNonce}`
  const entryUrl = (await commands.sandboxUrl()) + path
  const { client, calls } = noteClient({ ...launch, entryUrl, ...session }, answers)
  const onClose = vi.fn()
  // Nothing is pushed in these tests: both subscriptions hand back an unsubscribe function that
  // does nothing.
  const ctl = { onMiniApp: () => () => {}, onMiniAppRoom: () => () => {} }
  const all = { client, ctl, app, orientation: 'portrait', onClose, ...props } as const
  const { unmount } = await render(<MiniAppRuntimeView {...all} />)
  const outer = page.getByTitle(app.name)
  // Two frames lie in each other and bear the same title: the page of our own outside, the app's
  // page within it.
  const inside = page.frameLocator(page.frameLocator(outer).getByTitle(app.name))
  return { calls, inside, onClose, unmount }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const screen = page.getByRole('dialog', { name: app.name })

test('an app that goes elsewhere before it has loaded gets nothing, and can be tried again', async () => {
  const { calls } = await open('run-away', { app: { id: app.id, favorite: true } })
  await expect.element(screen).toHaveTextContent('小程序暂时无法打开')
  // The frame has to be gone along with the run, not merely covered by the message.
  expect(document.querySelector('iframe')).toBeNull()
  await button('重试').click()
  await expect.poll(() => calls.filter((call) => call === 'launch').length).toBe(2)
  // The second try runs away as well, and each of the two launches is given back.
  await expect.poll(() => calls.filter((call) => call === 'release').length).toBe(2)
  // Its menu goes by what the relay has told last.
  await button('更多').click()
  await expect.element(page.getByRole('menuitem', { name: '移除收藏' })).toBeVisible()
})

test('Back answers the question about the login, and the app can be closed above it', async () => {
  const login = async () => {
    throw new MiniAppError('Not yet', 'login_consent_required', 403)
  }
  const { inside, onClose } = await open('do-you-know-me', { permissions: ['login'] }, { client: { login } })
  const question = page.getByRole('dialog', { name: '允许它识别你的身份？' })
  await inside.getByRole('button', { name: '登录' }).click()
  // The question can't be answered while it is marked as disabled, so Back has to wait for that to
  // pass.
  await expect.element(question).not.toHaveAttribute('aria-disabled')
  // While the question stands, the app lies in an inert part of the page and can't be used; after
  // the answer the same look must find no such part.
  expect(document.querySelector('iframe')!.closest('[inert]')).not.toBeNull()
  // Back counts as a no: the app hears of the refusal and says so, and the view stays open.
  dispatchBack()
  await inside.getByText('你没有同意，那就算了。').click()
  expect(onClose).not.toHaveBeenCalled()
  expect(document.querySelector('iframe')!.closest('[inert]')).toBeNull()

  await inside.getByRole('button', { name: '登录' }).click()
  await expect.element(question).toBeVisible()
  // The button that closes the app must stay within reach although the question is open.
  await button('关闭').click()
  expect(onClose).toHaveBeenCalledOnce()
})

test('an app asks before it may keep anything; what was opened over it goes first on the way back', async () => {
  // Both fail the first time and succeed the second. A failure must leave the menu open so that
  // the user can read of it and try again; a success closes the menu.
  const favorite = vi.fn().mockRejectedValueOnce(new MiniAppError('No')).mockResolvedValue(undefined)
  const onShare = vi.fn().mockRejectedValueOnce(new Error('nobody')).mockResolvedValue(undefined)
  const { calls, onClose } = await open(
    'lava-lamp',
    { permissions: ['storage'] },
    { client: { favorite }, onShare, launchParams: { room: 'R1' } },
  )
  // The question comes after a while, when nobody looks for it any more.
  await expect.element(page.getByRole('alert')).toHaveTextContent('允许保存应用数据？')
  await expect.element(button('允许并打开')).not.toHaveAttribute('aria-disabled')
  await button('允许并打开').click()
  // Once allowed, the app gets the keyboard focus without another click.
  await expect.element(page.getByTitle(app.name)).toHaveFocus()

  const item = (name: string) => page.getByRole('menuitem', { name })
  await button('更多').click()
  await item('添加到我的小程序').click()
  await expect.element(item('添加到我的小程序')).toHaveTextContent('操作失败，请重试。')
  await item('分享给好友或群').click()
  // When sharing fails, the text that was offered appears in a field, so the user can still copy
  // it by hand.
  const link = page.getByRole('textbox', { name: '分享给好友或群' })
  const offer = onShare.mock.lastCall![0]
  await expect.element(link).toHaveValue(offer.text)
  // The link has to lead back to the same app with the parameters that this run was opened with.
  expect(parseMiniAppShareUri(offer.uri)).toEqual({ appId: app.id, title: app.name, params: { room: 'R1' } })
  await item('分享给好友或群').click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await button('更多').click()
  await item('添加到我的小程序').click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()

  expect(favorite).toHaveBeenLastCalledWith(app.id, true)

  await button('更多').click()
  // The menu now offers the opposite, so the change made a moment ago is remembered within the
  // view.
  await expect.element(item('移除收藏')).toBeVisible()
  await item('应用信息').click()
  await expect.element(button('返回')).toBeVisible()
  // The first Back closes just the app's information; the second finds nothing above the app and
  // closes the app itself, which releases the run.
  dispatchBack()
  await expect.element(button('返回')).not.toBeInTheDocument()
  dispatchBack()
  expect(onClose).toHaveBeenCalledOnce()
  expect(calls.at(-1)).toBe('release')
})
