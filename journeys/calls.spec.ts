/*
 * Calls the assistant from its conversation and follows the call from both ends. dial goes through
 * the app's menus, while a Calls object speaks for the user and the service and tells what the
 * sandbox has seen: frames, tool results, leases and saved records. Several tests close by
 * checking that no lease is left and that a call was recorded once or, where none came about, not
 * at all. Saving and releasing go on after the call has ended, so these checks often poll.
 */
import type { Page } from '@playwright/test'
import { Calls } from './Calls.ts'
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, signInKept, test } from './fixture.ts'

const main = 'workspace-main'

/** Calls the assistant from its conversation. */
async function dial(page: Page, { video = false, first = false } = {}) {
  const conversation = await new Conversation(page).open()
  await page.locator('.agent-chat-dock').getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('menuitem', { name: video ? '视频通话' : '打电话' }).click()
  await page.getByRole('button', { name: video ? '拨打视频' : '拨打语音' }).click()
  // The app asks for consent at the first call only. A later dial in the same test leaves first
  // out, since waiting for a button that never comes would time out.
  if (first) await page.getByRole('button', { name: '同意', exact: true }).click()
  return conversation
}

/**
 * exact counts for strings only; a pattern such as /^返回通话/ still matches by its beginning.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('the assistant answers a call, works for it, and the call lies in the conversation', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  const { message, text } = await dial(signedIn, { first: true })
  await expect(text('在听…')).toBeVisible()
  calls.userSays('帮我看看这周的周报写到哪儿了')
  await expect.poll(() => calls.last?.tools[0]?.result?.status).toBe('done')
  await expect(signedIn.getByRole('log').getByText('周报写到第三段')).toBeVisible()
  await expect.poll(() => calls.last?.microphone.frames).toBeGreaterThan(100)

  // At speed 1 the long sentence is still being spoken when the interruption comes.
  sandbox.world.clock.speed = 1
  calls.serviceSays('下面把这一周每天做过的事情从头到尾、一件一件地说给你听，这要说上很久很久。')
  await expect(text('在说…')).toBeVisible()
  calls.interrupt()
  await expect(text('在听…')).toBeVisible()

  await button(signedIn, '挂断').click()
  await expect(text('通话录音已保存')).toBeVisible()
  const record = message('通话记录 · 你的助理')
  await expect(record.getByText('帮我看看这周的周报写到哪儿了', { exact: true })).toBeVisible()
  await expect(button(signedIn, '播放')).toBeVisible()
  // Whatever is left over after the first record must be nothing, which proves that the call was
  // saved once.
  const [saved, ...others] = calls.records(main)
  expect(others).toEqual([])
  expect(saved!.recording!.loudness).toBeGreaterThan(0.1)
  // The length written in the record is held against that of the recording. With 42 秒 in the text,
  // a recording of 43.5 seconds passes and one of 44 does not, as the difference has to stay below
  // 2.
  const [, seconds] = /(\d+) 秒$/m.exec(saved!.text)!
  expect(Math.abs(saved!.recording!.seconds - Number(seconds))).toBeLessThan(2)
  await expect.poll(() => calls.leases).toEqual([])
})

test('a call goes on in its bubble and beside another window, and is saved once', async ({
  app,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  await signIn(app, account, { remember: true })
  const chat = await dial(app, { first: true })
  await expect(chat.text('在听…')).toBeVisible()
  // Escape leaves the call's screen without hanging up; the button for returning shows that it
  // goes on.
  await app.keyboard.press('Escape')
  await expect(button(app, /^返回通话/)).toBeVisible()
  await chat.say('写到一半')
  await expect(chat.message('写到一半').first()).toBeVisible()

  await signInKept(app)
  const other = await app.context().newPage()
  await other.goto(sandbox.url)
  await expect(other.getByRole('navigation')).toBeVisible()
  // The other window has looked at the calls that an earlier start might have left.
  await other.waitForTimeout(2000)
  // Read once and not polled: a poll would be content with the first good answer, while here
  // nothing may have changed after the wait.
  expect(calls.last).toMatchObject({ isOver: false })
  expect(calls.records(main)).toEqual([])

  await button(app, /^返回通话/).click()
  calls.end('ended')
  await expect(button(app, '关闭')).toBeVisible()
  await app.keyboard.press('Escape')
  await expect.poll(() => calls.leases).toEqual([])
  // Two windows were open, and each might have saved the call. The leases are gone by now, so the
  // count is taken after the call was wound up.
  expect(calls.records(main)).toHaveLength(1)
})

test('without a microphone there was no call, and the next one works', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  calls.service({ greeting: '你好，我在。' })
  await signedIn.evaluate(() => {
    const devices = MediaDevices.prototype
    const allowed = devices.getUserMedia
    devices.getUserMedia = async () => {
      // The real function is put back before the refusal, so only the first request is turned down
      // and the second call gets its microphone.
      devices.getUserMedia = allowed
      // Whoever refuses takes a moment to decide.
      await new Promise((resolve) => setTimeout(resolve, 1500))
      throw new DOMException('Permission denied', 'NotAllowedError')
    }
  })
  const { text } = await dial(signedIn, { first: true })
  await expect(text(/^没给麦克风权限/)).toBeVisible()
  await button(signedIn, '关闭').click()
  // The failed attempt has to let go of its lease before the next call is dialled.
  await expect.poll(() => calls.leases).toEqual([])
  await dial(signedIn)
  await expect.poll(() => calls.last?.microphone.frames).toBeGreaterThan(10)
  // The second call is still running, so a record found here could only come from the attempt that
  // failed.
  expect(calls.records(main)).toEqual([])
})

test('a call reaches a computer that was away, and its words outlive a closed page', async ({
  app,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  const studio = (online: boolean) =>
    sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online })
  await signIn(app, account, { remember: true })
  const { text } = await dial(app, { first: true })
  await expect(text('在听…')).toBeVisible()
  calls.userSays('听得见吗')
  await expect(text('听得很清楚，你说。')).toBeVisible()
  // The computer goes away before the call is hung up, so saving cannot finish. Either of the two
  // texts below may be showing at that moment, and the recording is saved once the computer is
  // back.
  studio(false)
  await button(app, '挂断').click()
  await expect(text(/正在保存通话录音|等待网络/)).toBeVisible()
  studio(true)
  await expect(text('通话录音已保存')).toBeVisible()

  await dial(app)
  await expect(text('在听…')).toBeVisible()
  calls.userSays('谢谢')
  await expect(text('不客气，还有别的吗？')).toBeVisible()
  // The words must lie in the browser's storage before the page is reloaded. Nobody hangs up this
  // second call, so without the wait the reload could come before they were kept.
  await expect.poll(() => app.evaluate(() => JSON.stringify(localStorage))).toContain('谢谢')
  await reloadSignedIn(app)
  // One record is from the call that was hung up, the other from the one that the reload cut off.
  await expect.poll(() => calls.records(main).length).toBe(2)
  expect(calls.records(main)[1]!.text).toContain('**你**:谢谢')
  await expect.poll(() => calls.leases).toEqual([])
})

test('a video call shows what the camera sees, but not while it is minimised', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  const camera = () => calls.last?.camera
  const { text } = await dial(signedIn, { video: true, first: true })
  await expect(signedIn.getByLabel('前置摄像头')).toBeVisible()
  await expect.poll(() => camera()?.frames).toBeGreaterThan(1)
  await button(signedIn, '切换摄像头').click()
  await expect(signedIn.getByLabel('后置摄像头')).toBeVisible()
  await button(signedIn, '最小化').click()
  // Minimising closes the camera, and returning does not open it again: the user has to do that,
  // as the next two clicks show.
  await expect.poll(() => camera()?.isOpen).toBe(false)
  await button(signedIn, /^返回通话/).click()
  await button(signedIn, '打开摄像头').click()
  await expect.poll(() => camera()?.isOpen).toBe(true)
  await button(signedIn, '挂断').click()

  // Set before dialling, as it is meant for the next call. Its video is refused, yet the
  // microphone frames must keep coming.
  calls.service({ video: 'refused' })
  await dial(signedIn, { video: true })
  await expect(text('视频连接失败，语音通话仍在继续')).toBeVisible()
  await expect.poll(() => calls.last?.microphone.frames).toBeGreaterThan(10)
})

test('a request is taken back while it waits, even by a computer that takes its time', async ({
  signedIn,
  sandbox,
  account,
}) => {
  const calls = new Calls(sandbox, account)
  calls.host({ whenBusy: 'queue' })
  const { text } = await dial(signedIn, { first: true })
  await expect(text('在听…')).toBeVisible()
  // Tasks are numbered from 1, as in #2, and the ledger is an array from 0, so task(2) reads
  // ledger[1].
  const task = (number: number) => calls.last?.ledger[number - 1]
  // Tools are counted from 0, and withdrawals count too: 0 is the deletion, 1 the weather, 2 its
  // withdrawal, 3 the ticket and 4 its withdrawal.
  const resultOf = (tool: number) => calls.last?.tools[tool]?.result

  // This task stops at a permission that nobody grants. It keeps the assistant busy, so the later
  // tasks are queued and can still be withdrawn.
  calls.userSays('把旧文件删了', { ask: '权限' })
  await expect.poll(() => task(1)).toMatchObject({ status: 'running', phase: 'permission' })
  calls.userSays('再查一下天气', { ask: '查天气' })
  await expect.poll(() => task(2)).toMatchObject({ delivery: 'queued' })
  calls.userSays('天气不用查了', { withdraw: '不用查了', task: 2 })
  await expect.poll(() => resultOf(2)?.text).toBe('#2 还没被读到,已撤下,不会做。')
  expect(resultOf(1)?.status).toBe('withdrawn')

  // The computer now takes ten seconds over a withdrawal. The tool gives up asking before that and
  // says so, but the ledger must still arrive at withdrawn.
  calls.host({ whenBusy: 'queue', withdrawMs: 10_000 })
  calls.userSays('再订一张票', { ask: '订票' })
  await expect.poll(() => task(3)).toMatchObject({ delivery: 'queued' })
  calls.userSays('票也不用了', { withdraw: '不用订了', task: 3 })
  await expect.poll(() => resultOf(4)?.text).toMatch(/^问不到那台电脑/)
  await expect.poll(() => task(3)?.status).toBe('withdrawn')

  // The call has made room for what its first task waits for.
  await button(signedIn, /^返回通话/).click()
  await button(signedIn, '挂断').click()
  await expect(text('通话录音已保存')).toBeVisible()
  const [record] = calls.records(main)
  // The dot does not cross a line break, so the first line may end in anything, while the order of
  // the three tasks and the state of the other two are fixed.
  expect(record!.text).toMatch(
    /#1 权限 —— 挂断时还在办.*\n#2 查天气 —— 已撤下,没开始\n#3 订票 —— 已撤下,没开始/,
  )
})
