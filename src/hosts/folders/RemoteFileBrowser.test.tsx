/*
 * Drives the whole file browser page in a real browser against a scripted computer. `open` renders
 * the page and hands back the table of answers, the spies and a switch for whether the computer
 * can be reached. A test changes an answer in that table, acts as the user would, and then looks
 * at the page or the spies. Answers that stay pending until the test settles them hold the page in
 * the middle of a step, which is where most of these rules matter.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { LeaveQuestions, LeavingContext } from '#ui/layers/leaving.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { FileBrowserPage } from './FileBrowserPage.tsx'

// The tests find buttons and messages by their Chinese text, so the language has to be fixed
// before anything renders.
setLocale('zh')

/**
 * One shape for the parameters of all methods; a call fills just those its method takes, so
 * 'fs.list' brings a `path` and no `dir`.
 */
type Answer = (params: { path: string; dir: string; name: string; mode?: string }) => unknown

/**
 * The start folder is empty, which the scripted computer answers with '/home'; that is why the
 * paths below begin there. Its `answers` are looked up anew at each command, so a test may replace
 * one after the page is up.
 */
async function open(props: { browseOnly?: boolean; pickLabel?: string } = {}) {
  const answers: Record<string, Answer> = {
    'fs.list': ({ path }) => ({
      path: path || '/home',
      parent: '/',
      entries: [
        { name: 'site', dir: true },
        { name: 'a.txt', dir: false },
      ],
    }),
    'fs.mkdir': ({ dir, name }) => ({ path: `${dir}/${name}` }),
    'fs.delete': () => null,
  }
  const { ctl: link, go } = testReach()
  // Being async, it turns an answer that throws into a rejected promise, as a refusal by the
  // computer would arrive.
  const command = vi.fn(async (method: string, params: object, _?: number, host?: string) => {
    // Every command has to name the computer of the page; one sent elsewhere fails the test that
    // caused it.
    if (host !== 'pc') throw new Error('another computer')
    return answers[method]!(params as Parameters<Answer>[0])
  })
  const ctl = { ...link, command }
  const [onStart, onCancel] = [vi.fn(), closeWith(vi.fn())]
  // Collects the questions the page registers for when something else leads away from it, so that
  // a test can put them itself.
  const place = new LeaveQuestions()
  const { unmount } = await render(
    <LeavingContext value={{ onBack: () => () => {}, onLedAway: place.add }}>
      <FileBrowserPage
        ctl={ctl as unknown as MultiNodeController}
        computerId="pc"
        defaultCwd=""
        {...props}
        onStart={onStart}
        onCancel={onCancel}
      />
    </LeavingContext>,
  )
  return { answers, command, go, onStart, onCancel, place, unmount }
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

// The first half shows that Escape in the name field closes that field and not the page. The
// second confirms with the name still typed: the folder is made in '/home' first, and its own path
// is what gets chosen.
test('a folder that is being made when the choice is confirmed becomes the chosen one', async () => {
  const { onStart, onCancel } = await open({ pickLabel: '选这里' })
  await button('新建文件夹…').click()
  await userEvent.keyboard('x{Escape}')
  await expect.element(button('新建文件夹…')).toBeVisible()
  expect(onCancel).not.toHaveBeenCalled()
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票')
  await button('选这里').click()
  await vi.waitFor(() => expect(onStart).toHaveBeenCalledExactlyOnceWith('/home/发票'))
  // The name field is gone by now, so the same key reaches the page and closes it.
  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledOnce()
})

test('what was saved on the computer meanwhile is there when the phone is looked at again', async () => {
  const { answers } = await open({ browseOnly: true })
  await expect.element(page.getByText('a.txt')).toBeVisible()
  answers['fs.list'] = () => ({ path: '/home', parent: '/', entries: [{ name: '报价.pdf', dir: false }] })
  // Stands for coming back to the page; without it the new listing would wait for the next regular
  // refresh.
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('报价.pdf')).toBeVisible()
})

test('nothing is chosen any more by somebody who left while the folder was being made', async () => {
  const { answers, command, onStart, unmount } = await open({ pickLabel: '选这里' })
  let answer = (_: unknown) => {}
  answers['fs.mkdir'] = () => new Promise((resolve) => (answer = resolve))
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票')
  await button('选这里').click()
  // Leaving before the command is out would prove nothing about an answer that comes late.
  await vi.waitFor(() => expect(command).toHaveBeenCalledWith('fs.mkdir', expect.anything(), undefined, 'pc'))
  await unmount()
  answer({ path: '/home/发票' })
  // That something doesn't happen can't be waited for, so the late answer gets a moment to work
  // its way through.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(onStart).not.toHaveBeenCalled()
})

test('deleting asks first, names the path, and tells what the computer says', async () => {
  const { answers, command } = await open({ browseOnly: true })
  let refuse = (_: Error) => {}
  answers['fs.delete'] = () => new Promise((_, reject) => (refuse = reject))
  await button(/^a\.txt/).click({ button: 'right' })
  const question = page.getByRole('dialog', { name: '删除「a.txt」?' })
  await expect.element(question).toHaveTextContent('/home/a.txt')
  // Opening the question must not delete yet.
  expect(command).not.toHaveBeenCalledWith('fs.delete', expect.anything(), undefined, 'pc')
  await button('删除到回收站').click()
  // While one way of deleting is under way the other is locked too.
  await expect.element(button('直接删除')).toBeDisabled()
  refuse(new Error('文件正在使用'))
  await expect.element(question).not.toBeInTheDocument()
  // The anchors matter: the words of the computer stand alone, without the prefix that a folder
  // which couldn't be read gets.
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^文件正在使用$/)
  expect(command).toHaveBeenCalledWith('fs.delete', { path: '/home/a.txt', mode: 'trash' }, undefined, 'pc')
})

test('a folder that couldn’t be read is there as soon as its computer is', async () => {
  const { answers, go } = await open()
  const { 'fs.list': list } = answers
  answers['fs.list'] = () => {
    throw new Error('该电脑已离线')
  }
  // Takes the computer out of reach first, so that `go('there')` below is a real change, which is
  // what sets off the new attempt.
  go('away')
  await button(/^site/).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('无法读取此目录：该电脑已离线')
  answers['fs.list'] = list!
  go('there')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  // The folder that failed is the one tried again, not '/home', which was still listed when the
  // tap came.
  await expect.element(page.getByRole('textbox', { name: '目录路径' })).toHaveValue('/home/site')
})

test('what a computer deleted without a word goes from the list once it is back', async () => {
  const { answers, go } = await open({ browseOnly: true })
  const { 'fs.list': list } = answers
  answers['fs.delete'] = () => {
    // The listing breaks together with the deletion: the refresh that should show whether the file
    // is gone fails as well, and the matter stays open until the computer is back.
    answers['fs.list'] = () => {
      throw new Error('该电脑已离线')
    }
    throw new UnconfirmedError('该电脑已离线')
  }
  await button(/^a\.txt/).click({ button: 'right' })
  go('away')
  await button('删除到回收站').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('该电脑已离线')
  // The same folder without 'a.txt': the deletion had worked, though its answer got lost.
  answers['fs.list'] = (params) => ({ ...(list!(params) as object), entries: [{ name: 'site', dir: true }] })
  go('there')
  await expect.element(button(/^a\.txt/)).not.toBeInTheDocument()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('whoever goes on while a folder is being made stays where they are', async () => {
  const { answers } = await open()
  let answer = (_: object) => {}
  answers['fs.mkdir'] = () => new Promise((resolve) => (answer = resolve))
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票{Enter}')
  const name = page.getByRole('textbox', { name: '文件夹名' })
  await expect.element(name).toHaveAttribute('readonly')
  await button(/^site/).click()
  const path = page.getByRole('textbox', { name: '目录路径' })
  await expect.element(path).toHaveValue('/home/site')
  // Opens a second name field while the first folder is still being made. It is read-only for that
  // time, so losing the attribute tells that the answer has been dealt with, and the path can be
  // checked without a fixed wait.
  await button('新建文件夹…').click()
  answer({ path: '/home/发票' })
  await expect.element(name).not.toHaveAttribute('readonly')
  await expect.element(path).toHaveValue('/home/site')
})

test('a folder that is being made has to be there before anything is chosen', async () => {
  const { answers, onStart } = await open({ pickLabel: '选这里' })
  let answer = (_: unknown) => {}
  answers['fs.mkdir'] = () => new Promise((resolve) => (answer = resolve))
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票')
  await button('创建').click()
  await expect.element(button('选这里')).toBeDisabled()
  await expect.element(button('取消')).toBeDisabled()
  // The page now opens the new folder by itself, so the choice that follows takes the path shown
  // and needs no name.
  answer({ path: '/home/发票' })
  await button('选这里').click()
  await vi.waitFor(() => expect(onStart).toHaveBeenCalledExactlyOnceWith('/home/发票'))
})

test('Enter twice makes one folder', async () => {
  const { answers } = await open()
  let made = 0
  answers['fs.mkdir'] = async ({ dir, name }) => {
    // A second command would be refused as by a real computer, and the page would tell of a
    // failure.
    if (++made > 1) throw new Error('已存在')
    // Keeps the first command pending while the second Enter arrives.
    await new Promise((resolve) => setTimeout(resolve, 50))
    return { path: `${dir}/${name}` }
  }
  await button('新建文件夹…').click()
  await userEvent.keyboard('发票{Enter}{Enter}')
  await expect.element(page.getByRole('textbox', { name: '目录路径' })).toHaveValue('/home/发票')
  expect(page.getByText(/新建失败/).elements()).toEqual([])
})

test('nothing begins in the folder that somebody is just leaving', async () => {
  const { answers } = await open()
  const { 'fs.list': list } = answers
  const begin = button('在此目录开始对话')
  const upload = page.getByRole('button', { name: '上传文件' })
  await expect.element(begin).toBeEnabled()
  let answer = () => {}
  // Holds the listing of 'site' back but builds it with the usual answer, so the page stays
  // between the two folders until `answer` is called.
  answers['fs.list'] = (params) => new Promise((resolve) => (answer = () => resolve(list!(params))))
  await button(/^site/).click()
  await expect.element(begin).toBeDisabled()
  await expect.element(upload).toBeDisabled()
  answer()
  await expect.element(begin).toBeEnabled()
  await expect.element(upload).toBeEnabled()
})

test('whatever leads away from a file that is on its way asks first', async () => {
  const { answers, onCancel, place } = await open({ browseOnly: true })
  // Without this answer the download goes no further, so the page stays busy for the rest of the
  // test.
  answers['fs.stat'] = () => new Promise(() => {})
  await expect.element(button(/^a\.txt/)).toBeVisible()
  // With no file on its way there is nothing to ask, so no question is registered.
  expect(place.all).toEqual([])
  await button(/^a\.txt/).click()
  await expect.poll(() => place.all).toHaveLength(1)
  await expect.element(page.getByRole('button', { name: '上传文件' })).toBeDisabled()
  // Does what navigation elsewhere would do: it calls the registered question and gets a promise
  // of whether leaving is allowed.
  const mayLeave = place.all[0]!()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('文件还没有传完')
  await button('取消').click()
  expect(await mayLeave).toBe(false)

  // The check at the top runs before each round, so the second one also proves that '取消' kept the
  // page open.
  for (const answer of ['取消', '退出']) {
    expect(onCancel).not.toHaveBeenCalled()
    await button('完成').click()
    await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
  }
  await vi.waitFor(() => expect(onCancel).toHaveBeenCalledOnce())
})

test('Back leaves a file that is on its way at once, and “完成” one that has arrived', async () => {
  const { answers, onCancel } = await open({ browseOnly: true })
  await button('完成').click()
  // With nothing under way “完成” leaves without a question. The spy doesn't take the page away, so
  // the test can go on with it.
  expect(onCancel).toHaveBeenCalledOnce()
  answers['fs.stat'] = () => new Promise(() => {})
  await button(/^a\.txt/).click()
  await expect.element(page.getByRole('button', { name: '上传文件' })).toBeDisabled()
  await button('返回').click()
  expect(onCancel).toHaveBeenCalledTimes(2)
})

test('the question whether a file may stop goes with its cause, and how that ended can be read', async () => {
  const { answers, onCancel } = await open({ browseOnly: true })
  let refuse = (_: Error) => {}
  answers['fs.stat'] = () => new Promise((_, reject) => (refuse = reject))
  await button(/^a\.txt/).click()
  await expect.element(page.getByRole('button', { name: '上传文件' })).toBeDisabled()
  await button('完成').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('文件还没有传完')
  // Ends the transfer while the question is open. The question goes with it, but that is no
  // consent: the page stays and shows the failure.
  refuse(new Error('文件已移走'))
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await expect.element(page.getByText('下载失败：文件已移走')).toBeVisible()
  expect(onCancel).not.toHaveBeenCalled()
})
