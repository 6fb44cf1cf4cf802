/*
 * Disturbs the link between phone, relay and computer through `sandbox.control` and checks what
 * the user sees meanwhile and afterwards. The small helpers find elements on whatever page they
 * are given, so they serve signed-in and fresh phones alike. The last group also runs on a clock
 * that the tests move, for what takes minutes in real life.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'

const device = 'pc-studio'
const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })
const computer = (page: Page) => page.getByRole('button', { name: /^Studio Mac/ })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

async function say(page: Page, text: string) {
  // The field goes by either name, depending on the state of the chat, so both are accepted.
  const field = page.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
  await field.fill(text)
  await field.press('Enter')
}

test('while the relay is away the computers stay in sight, and it comes back by itself', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const banner = signedIn.getByText('离线中,展示的是缓存内容')
  await expect(computer(signedIn)).toBeVisible()
  sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await expect(banner).toBeVisible()
  await expect(computer(signedIn)).toBeVisible()
  // The page is not reloaded after the cut, so the banner can go only if the app finds the relay
  // again by itself.
  sandbox.control({ action: 'cut', account: account.username })
  await expect(banner).toBeHidden()
})

test('a phone that must be let in waits in the app, and one that is turned away reads why', async ({
  app,
  sandbox,
  account,
}) => {
  const order = { action: 'approval', account: account.username }
  // The answer has to be set before signing in, which is why this test starts from `app` and signs
  // in on its own.
  sandbox.control({ ...order, answer: 'pending' })
  await signIn(app, account)
  await expect(computer(app)).toBeHidden()
  sandbox.control({ ...order, answer: 'approved' })
  await expect(computer(app)).toBeVisible()
  // Comes after the computer was already in sight, so a refusal must also reach a phone that had
  // been let in.
  sandbox.control({ ...order, answer: 'denied' })
  await expect(app.getByRole('alert')).toHaveText('电脑端拒绝了此设备的连接请求。')
})

test('what is written to a computer that is off goes by itself once it is back', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const turn = (online: boolean) =>
    sandbox.control({ action: 'online', account: account.username, device, online })
  await tab(signedIn, '助理').click()
  await say(signedIn, '谢谢')
  await button(signedIn, '同意').click()
  const answer = signedIn.getByText('不客气。还有什么要一起看的吗？')
  await expect(answer).toBeVisible()
  // The first reply must be over before the computer goes off, or the cut would hit a running
  // answer.
  await expect(button(signedIn, '停止')).toBeHidden()

  turn(false)
  await expect(button(signedIn, /^Studio Mac · 离线/)).toBeVisible()
  await say(signedIn, '谢谢')
  // The second message is shown at once, and the emptied field tells that it was accepted although
  // nobody can answer yet.
  await expect(signedIn.getByText('谢谢', { exact: true })).toHaveCount(2)
  await expect(signedIn.getByRole('textbox', { name: '发消息给 Pemberlo' })).toHaveValue('')
  turn(true)
  await expect(button(signedIn, /^Studio Mac · 在线/)).toBeVisible()
  // Nothing is pressed after the computer returns; the second answer shows that the waiting
  // message went out.
  await expect(answer).toHaveCount(2)
})

test('a model that the computer refuses gives way to the one before it', async ({
  signedIn,
  sandbox,
  account,
}) => {
  // The button that opens the dialog bears the name of the current model, so `from` also checks
  // which one is in use.
  const choose = async (from: string, to: string) => {
    await button(signedIn, from).click()
    await signedIn
      .getByRole('dialog', { name: '选择模型' })
      .getByRole('button', { name: to, exact: true })
      .click()
  }
  await tab(signedIn, '助理').click()
  // A first change that succeeds makes 玉衡 Mini 3 the one to return to. Falling back to the model
  // of the beginning would thus be noticed.
  await choose('玉衡 Large 3', '玉衡 Mini 3')
  await expect(button(signedIn, '玉衡 Mini 3')).toBeVisible()

  const order = { action: 'refuse', account: account.username, device, method: 'workspace.setModel' }
  sandbox.control({ ...order, error: '磁盘已满' })
  await choose('玉衡 Mini 3', '玉衡 Large 3')
  await expect(signedIn.getByText('磁盘已满')).toBeVisible()
  await expect(button(signedIn, '玉衡 Mini 3')).toBeVisible()
})

test.describe('as time goes by', () => {
  // Replaces the page's timers by Playwright's clock. `runFor` fires each timer that falls due on
  // the way, `fastForward` fires a due one at most once.
  test.beforeEach(({ page }) => page.clock.install())

  test('a request for permission waits as long as the user does', async ({ signedIn }) => {
    await tab(signedIn, '助理').click()
    await say(signedIn, '权限')
    await button(signedIn, '同意').click()
    const request = signedIn.getByRole('region', { name: '删除文件夹' })
    await expect(request).toBeVisible()
    // Eight rounds, from 0 to 3.5, of 30 seconds each make four minutes.
    for (let minute = 0; minute < 4; minute += 0.5) {
      await signedIn.clock.runFor(30_000)
      // The relay's answer to the ping of that half minute is here before this one's.
      await signedIn.evaluate(() => fetch('/health').then((reply) => reply.text()))
      // Counts once instead of waiting: a retrying check would overlook a notice that goes away
      // again.
      expect(await signedIn.getByText('长时间无响应').count()).toBe(0)
    }
    // After the long wait the request must still take an answer and the work must go on.
    await request.getByRole('button', { name: '允许一次' }).click()
    await expect(signedIn.getByText(/删掉了，腾出/)).toBeVisible()
    await expect(button(signedIn, '停止')).toBeHidden()
  })

  test('whoever signs in next finds their own things only', async ({ signedIn, sandbox, account }) => {
    // The 77 credits differ from the 12,850 of the first account, so the number shown tells whose
    // data it is.
    const next = sandbox.control({ action: 'account', credits: 77 }) as typeof account
    await tab(signedIn, '助理').click()
    await say(signedIn, '只给我看')
    await button(signedIn, '同意').click()
    await expect(signedIn.getByText('收到：「只给我看」。')).toBeVisible()
    await tab(signedIn, '我的').click()
    await expect(signedIn.getByText('12,850')).toBeVisible()

    await button(signedIn, '个人账号').click()
    await button(signedIn, '退出登录').click()
    // Signs in on the same page, where leftovers of the first user could still turn up.
    await signIn(signedIn, next)
    await tab(signedIn, '助理').click()
    // Waits for the chat to be filled first, as an empty one would hold no foreign message either.
    await expect(signedIn.getByText('我是沙盒里的模拟助理')).toBeVisible()
    await expect(signedIn.getByText('只给我看')).toHaveCount(0)
    await tab(signedIn, '我的').click()
    // The account is read once in twenty seconds.
    await signedIn.clock.fastForward(20_000)
    await expect(signedIn.getByText(/^77/)).toBeVisible()
    expect(sandbox.faults(next.username)).toEqual([])
  })
})
