/*
 * Runs the settings page in a browser against a controller whose command answers from a plain
 * record, keyed by the name of the method. open renders the page and hands back go, which changes
 * the computer's reach, and visit, which shows the page again with the same controller. The record
 * is looked up at each call, so a test can add an answer while the page is open. Answers that hang
 * let a test leave the page before a save or a deletion has ended.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { AssistantSettingsPage } from './AssistantSettingsPage.tsx'

setLocale('zh')

/** An answer may be a function, which is called. */
async function open(answers: Record<string, unknown>) {
  const changes = new Changes()
  let reach = 'there'
  // Fails for a host other than pc and for a method without an answer; the latter is how a test
  // plays a computer that doesn't know a command.
  const command = vi.fn(async (method: string, _: object, __?: number, host?: string) => {
    if (host !== 'pc') throw new Error('another computer')
    if (!(method in answers)) throw new Error(`Unknown method: ${method}`)
    const answer = answers[method]
    return typeof answer === 'function' ? answer() : answer
  })
  const httpAuth = () => ({ base: 'https://relay', token: 't' })
  const ctl = { ...testReach('a').ctl, httpAuth, changes, command, reachOf: () => reach }
  // A second visit gets the same ctl, by which personaOf can find a persona that is still being
  // saved.
  const visit = () =>
    render(
      <AssistantSettingsPage
        ctl={ctl as unknown as MultiNodeController}
        host="pc"
        onBack={() => {}}
        onSkills={() => {}}
      />,
    )
  // Sets the variable before telling, as reachOf reads it at each call and the listeners would
  // else get the old reach.
  const go = (next: string) => {
    reach = next
    changes.tell()
  }
  return { go, visit, ...(await visit()) }
}

test('a computer that is too old says so for each thing, and the rest works', async () => {
  await open({ 'channels.list': { channels: [{ id: 'mail', enabled: true, status: 'expired' }] } })
  await expect.element(page.getByText(/还不支持远程管理记忆/)).toBeVisible()
  await page.getByRole('radio', { name: '人格' }).click()
  await expect.element(page.getByText(/还不支持远程编辑人格/)).toBeVisible()
  await page.getByRole('radio', { name: '通道' }).click()
  await expect.element(page.getByText(/需要重新连接/)).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^技能 逛技能商店/ })).toBeVisible()
})

test('a channel that works isn’t said to be silent because its page stays open', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const list = vi.fn(() => ({
    channels: [{ id: 'mail', enabled: true, connected: true, lastPollAt: Date.now() - 1000 }],
  }))
  await open({ 'channels.list': list })
  await page.getByRole('radio', { name: '通道' }).click()
  await expect.element(page.getByText('正常')).toBeVisible()
  list.mockClear()
  // An hour later the first answer is 60 minutes old; judged by this clock instead of its own
  // toldAt, the row would call the channel silent.
  vi.setSystemTime(Date.now() + 3_600_000)
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(list).toHaveBeenCalled())
  vi.useRealTimers()
  await expect.element(page.getByText('正常')).toBeVisible()
})

test('a computer that is away is not called old, and is asked again on its return', async () => {
  const answers: Record<string, unknown> = {}
  const { go } = await open(answers)
  go('away')
  await expect.element(page.getByText('该电脑已离线')).toBeVisible()
  answers['memory.list'] = { entries: [{ id: '1', text: 'tea, not coffee' }], total: 350 }
  go('there')
  await expect.element(page.getByText('tea, not coffee')).toBeVisible()
  await expect.element(page.getByText('显示最近 1 / 共 350 条')).toBeVisible()
})

test('a search that fails says so, and not that nothing was remembered', async () => {
  const answers: Record<string, unknown> = {
    'memory.list': { entries: [{ id: '1', text: 'tea, not coffee' }] },
  }
  await open(answers)
  // memory.search has no answer yet, so the search fails and found becomes null, which the pane
  // tells apart from an empty list.
  await page.getByRole('searchbox').fill('茶')
  await expect.element(page.getByRole('alert')).toHaveTextContent('读取失败')
  await expect.element(page.getByText('没有匹配的记忆。')).not.toBeInTheDocument()
  answers['memory.search'] = { entries: [{ id: '2', text: '喝茶' }] }
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText('喝茶')).toBeVisible()
})

test('a persona that is being saved is written on at the next visit, and who has left is told of a failure', async () => {
  let text = '严谨'
  let answer = (_: object) => {}
  const save = vi.fn(() => new Promise((resolve) => (answer = resolve)))
  const { unmount, visit } = await open({ 'persona.get': () => ({ text }), 'persona.save': save })
  const persona = page.getByRole('textbox', { name: '人格' })
  const show = () => page.getByRole('radio', { name: '人格' }).click()
  await show()
  await persona.fill('多用比喻')
  await page.getByRole('button', { name: '保存' }).click()
  await unmount()

  const second = await visit()
  await show()
  await expect.element(page.getByText('保存中…')).toBeVisible()
  // Typed while the save hangs, so it differs from what was sent and has to stay as a draft.
  await persona.fill('多用比喻，少用成语')
  text = '多用比喻'
  answer({ ok: true })
  await expect.element(page.getByText('尚未保存')).toBeVisible()
  await expect.element(persona).toHaveValue('多用比喻，少用成语')
  await page.getByRole('button', { name: '保存' }).click()
  // The command goes out after the file has been read once more; until then answer would still
  // belong to the first save.
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(2))
  await second.unmount()
  answer({ ok: false, error: '太长' })
  await expect.element(page.getByText('人格: 太长')).toBeVisible()
  // This persona is a new one, since nothing is being saved, and has its text from the kept draft.
  await visit()
  await show()
  await expect.element(persona).toHaveValue('多用比喻，少用成语')
})

test('whoever has left is told which memory couldn’t be deleted', async () => {
  let refuse = (_: Error) => {}
  const { unmount } = await open({
    'memory.list': { entries: [{ id: '1', text: '喝茶' }], total: 1 },
    'memory.delete': () => new Promise((_, reject) => (refuse = reject)),
  })
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  // Leaving comes before the refusal, so the word has to reach the user outside the page, with the
  // memory's text in front.
  await unmount()
  refuse(new Error('正在使用'))
  await expect.element(page.getByText('喝茶: 正在使用')).toBeVisible()
})
