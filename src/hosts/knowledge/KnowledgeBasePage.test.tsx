import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ArmedButton } from './ArmedButton.tsx'
import { KnowledgeBasePage } from './KnowledgeBasePage.tsx'

setLocale('zh')

test('questions that failed to load with the connection are there once it is back', async () => {
  const { ctl, go } = testReach('ann')
  const pair = { id: 'q', question: '几点关门？', answer: '十点' }
  const pairs = vi.fn(async () => ({ qa: [pair] }))
  pairs.mockRejectedValueOnce(new Error('连接已断开'))
  const controller = {
    ...ctl,
    hosts: [{ device: 'pc', name: '书房', online: true }],
    moduleHosts: [],
    cloudModuleHosts: async () => [],
    command: async (method: string) =>
      method === 'kb.qaList' ? pairs() : { libraries: [{ id: 'a', name: '制度' }], docs: [] },
  }
  await render(<KnowledgeBasePage ctl={controller as unknown as MultiNodeController} onBack={() => {}} />)
  await page.getByRole('button', { name: '制度' }).click()
  await page.getByRole('radio', { name: '问答 0' }).click()
  await expect.element(page.getByText('连接已断开')).toBeVisible()
  go('no link')
  await new Promise(requestAnimationFrame)
  go('there')
  await expect.element(page.getByText('几点关门？')).toBeVisible()
  expect(page.getByText('连接已断开').elements()).toEqual([])
})

test('another computer is shown only once the user lets go of a file that is on its way', async () => {
  const { ctl } = testReach('ann')
  const command = async (method: string, _params: object, _ms: number, host: string) =>
    method === 'kb.docOriginal'
      ? new Promise(() => {})
      : {
          libraries: [{ id: host, name: `制度 ${host}` }],
          docs: [{ id: 'd', filename: 'a.pdf', status: 'ready' }],
        }
  const controller = {
    ...ctl,
    hosts: [
      { device: 'pc', name: '书房', online: true },
      { device: 'mac', name: '客厅', online: true },
    ],
    moduleHosts: [],
    cloudModuleHosts: async () => [],
    command,
  }
  await render(<KnowledgeBasePage ctl={controller as unknown as MultiNodeController} onBack={() => {}} />)
  await page.getByRole('button', { name: '制度 pc' }).click()
  await page.getByRole('button', { name: /a\.pdf/ }).click()
  const change = async (answer: string) => {
    await page.getByRole('button', { name: /切换/ }).click()
    await page.getByRole('button', { name: '客厅' }).click()
    await page.getByRole('button', { name: answer }).click()
  }
  await change('取消')
  await expect.element(page.getByRole('heading', { name: '制度 pc' })).toBeVisible()
  await change('退出')
  await expect.element(page.getByRole('button', { name: '制度 mac' })).toBeVisible()
})

test('a library that is deleted late closes no other one', async () => {
  const { ctl } = testReach('bob')
  let answer = (_: unknown) => {}
  const command = async (method: string) =>
    method === 'kb.delete'
      ? new Promise((resolve) => (answer = resolve))
      : { libraries: ['制度', '菜谱'].map((name) => ({ id: name, name })), docs: [] }
  const controller = {
    ...ctl,
    hosts: [{ device: 'pc', name: '书房', online: true }],
    moduleHosts: [],
    cloudModuleHosts: async () => [],
    command,
  }
  await render(<KnowledgeBasePage ctl={controller as unknown as MultiNodeController} onBack={() => {}} />)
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
