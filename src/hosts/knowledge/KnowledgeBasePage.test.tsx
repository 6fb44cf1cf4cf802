import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ArmedButton } from './ArmedButton.tsx'
import { KnowledgeBasePage } from './KnowledgeBasePage.tsx'

setLocale('zh')

/** Of somebody with these computers. */
async function openPage(
  username: string,
  command: (method: string, ...asked: never[]) => unknown,
  more = {},
) {
  const { ctl, go } = testReach(username)
  const controller = {
    ...ctl,
    hosts: [{ device: 'pc', name: '书房', online: true }],
    moduleHosts: [],
    cloudModuleHosts: async () => [],
    command: async (...asked: [string, ...never[]]) => command(...asked),
    ...more,
  } as unknown as MultiNodeController
  const { unmount } = await render(<KnowledgeBasePage ctl={controller} onBack={() => {}} />)
  return { go, unmount }
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('questions that failed to load with the connection are there once it is back', async () => {
  const pair = { id: 'q', question: '几点关门？', answer: '十点' }
  const pairs = vi.fn(async () => ({ qa: [pair] }))
  pairs.mockRejectedValueOnce(new Error('连接已断开'))
  const { go } = await openPage('ann', (method) =>
    method === 'kb.qaList' ? pairs() : { libraries: [{ id: 'a', name: '制度' }], docs: [] },
  )
  await page.getByRole('button', { name: '制度' }).click()
  await page.getByRole('radio', { name: '问答 0' }).click()
  await expect.element(page.getByText('连接已断开')).toBeVisible()
  go('no link')
  await new Promise(requestAnimationFrame)
  go('there')
  await expect.element(page.getByText('几点关门？')).toBeVisible()
  expect(page.getByText('连接已断开').elements()).toEqual([])
})

test('a file that is on its way keeps its library open, until the user lets go of it', async () => {
  const command = (method: string, _params: object, _ms: number, host: string) =>
    method === 'kb.docOriginal'
      ? new Promise(() => {})
      : {
          libraries: [{ id: host, name: `制度 ${host}` }],
          docs: [{ id: 'd', filename: 'a.pdf', status: 'ready' }],
        }
  const hosts = [
    { device: 'pc', name: '书房', online: true },
    { device: 'mac', name: '客厅', online: true },
  ]
  await openPage('ann', command, { hosts })
  const download = async () => {
    await page.getByRole('button', { name: '制度 pc' }).click()
    await page.getByRole('button', { name: /a\.pdf/ }).click()
    await expect.element(page.getByText(/下载中/)).toBeVisible()
  }
  const goBack = () => button('返回').click()
  const change = async () => {
    await page.getByRole('button', { name: /切换/ }).click()
    await page.getByRole('button', { name: '客厅' }).click()
  }
  const answer = (text: string) => page.getByRole('alertdialog').getByRole('button', { name: text }).click()
  await download()
  for (const leave of [change, goBack]) {
    await leave()
    await answer('取消')
    await expect.element(page.getByRole('heading', { name: '制度 pc' })).toBeVisible()
  }
  await goBack()
  await answer('退出')
  await download()
  await change()
  await answer('退出')
  await expect.element(page.getByRole('button', { name: '制度 mac' })).toBeVisible()
})

test('a library that is deleted late closes no other one', async () => {
  let answer = (_: unknown) => {}
  await openPage('bob', (method) =>
    method === 'kb.delete'
      ? new Promise((resolve) => (answer = resolve))
      : { libraries: ['制度', '菜谱'].map((name) => ({ id: name, name })), docs: [] },
  )
  await page.getByRole('button', { name: '制度' }).click()
  await page.getByRole('button', { name: '更多操作' }).click()
  await page.getByRole('menuitem', { name: '设置' }).click()
  await page.getByRole('button', { name: '删除知识库' }).click()
  await page.getByRole('button', { name: /^再点一次/ }).click()
  const back = page.getByRole('button', { name: '返回' })
  await back.click()
  await back.click()
  await page.getByRole('button', { name: '菜谱' }).click()
  answer({})
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  await expect.element(page.getByRole('heading', { name: '菜谱' })).toBeVisible()
})

test('a pair that is saved late wipes nothing that was written since, and is there, or its failure is told', async () => {
  const pairs: object[] = []
  const answers: { done: () => void; refuse: () => void }[] = []
  const command = (method: string, params: object) => {
    if (method !== 'kb.qaAdd') return { libraries: [{ id: 'a', name: '制度' }], docs: [], qa: [...pairs] }
    return new Promise((resolve, reject) => {
      const done = () => resolve(pairs.push({ id: String(pairs.length), ...params }))
      answers.push({ done, refuse: () => reject(new Error('磁盘已满')) })
    })
  }
  const question = page.getByRole('textbox', { name: '问题' })
  const open = async () => {
    const { unmount } = await openPage('cai', command)
    await button(/^制度/).click()
    await page.getByRole('radio', { name: /^问答/ }).click()
    await button('添加问答').click()
    return unmount
  }
  const leave = await open()
  await question.fill('几点关门？')
  await page.getByRole('textbox', { name: '答案' }).fill('十点')
  await button('添加').click()
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  await leave()

  const leaveAgain = await open()
  await expect.element(question).toHaveValue('几点关门？')
  await question.fill('周末几点关门？')
  answers[0]!.done()
  await expect.element(button(/^几点关门？/)).toBeVisible()
  await expect.element(question).toHaveValue('周末几点关门？')

  await button('添加').click()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  await leaveAgain()
  answers[1]!.refuse()
  await expect.element(page.getByText('周末几点关门？: 磁盘已满')).toBeVisible()
  await open()
  await expect.element(question).toHaveValue('周末几点关门？')
})

test('whoever goes on after the first press has deleted nothing, and is asked anew', async () => {
  const onConfirm = vi.fn()
  await render(
    <>
      <ArmedButton label="删除" armedLabel="确认" onConfirm={onConfirm} />
      <input />
    </>,
  )
  // A tap on an iPhone gives a button no focus, and neither does this.
  const tap = () => (page.getByRole('button').element() as HTMLElement).click()
  tap()
  await expect.element(page.getByRole('button', { name: '确认' })).toBeVisible()
  await page.getByRole('textbox').click()
  await expect.element(page.getByRole('button', { name: '删除' })).toBeVisible()
  tap()
  await expect.element(page.getByRole('button', { name: '确认' })).toBeVisible()
  expect(onConfirm).not.toHaveBeenCalled()
  tap()
  expect(onConfirm).toHaveBeenCalledOnce()
})
