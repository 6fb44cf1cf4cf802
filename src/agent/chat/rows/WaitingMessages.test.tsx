import { beforeAll, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { sleep } from '#platform/clock.ts'
import { locationBlockText } from '#shared/text/locationBlocks.ts'
import { privateImPrefix } from '#shared/transcript/envelopes/privateSession.ts'
import { announce } from '#ui/announce.ts'
import { keptFree } from '#ui/keptFree.ts'
import { TestPhone } from '../testComputer.ts'
import { WaitingMessages } from './WaitingMessages.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

beforeAll(() => setLocale('zh'))

/** A conversation in which these wait on the computer for the end of a turn. */
async function waiting(...items: object[]) {
  const phone = new TestPhone()
  const { computer, clock } = phone
  computer.runId = 'r1'
  computer.answers['queue.list'] = () => items
  const chat = await phone.open()
  const { container } = await render(<WaitingMessages chat={chat} />)
  const list = async (...items: object[]) => {
    computer.answers['queue.list'] = () => items
    computer.notify('queue')
    await clock.advance(100)
  }
  return { chat, clock, computer, container, list }
}

const field = page.getByRole('textbox', { name: '编辑' })
const button = (name: string) => page.getByRole('button', { name })
/** The pet mustn't cover it. */
const isKeptFree = (name: string) =>
  keptFree.snapshot().elements.some((element) => element.contains(button(name).element()))

const ofTask =
  '【来自工作台任务面板】\n{"origin":{"kind":"group-workbench-task","author":"林陌"},"request":"改标题"}'

test.each([
  ['a request from a group’s workbench', { id: 'group:7', text: ofTask }, '改标题', 'origin'],
  ['a private chat', { id: 'private-im:7', text: `${privateImPrefix}\n周六见` }, '周六见', privateImPrefix],
  ['a group that says nothing else', { id: 'g7', text: '改标题', groupTaskId: 't1' }, '改标题', '{'],
])('%s is shown as it reads later, and isn’t the user’s to change', async (_, item, words, hidden) => {
  const { container } = await waiting(item)
  await expect.element(button('取消')).toBeVisible()
  expect(container).toHaveTextContent(words)
  expect(container).not.toHaveTextContent(hidden)
  await expect.element(button('编辑')).not.toBeInTheDocument()
})

test('a waiting message is rewritten, with its place kept, and shows the new words while they are stored', async () => {
  const place = locationBlockText({ lat: 31.2, lng: 121.4, coordinateSystem: 'WGS-84', name: '东门' })
  const { clock, computer, container } = await waiting({ id: 'q1', text: `周五见\n\n${place}` })
  computer.answers['queue.updateText'] = ({ text }) => {
    computer.answers['queue.list'] = () => [{ id: 'q1', text }]
  }
  await expect.element(button('编辑')).toBeVisible()
  expect(isKeptFree('取消')).toBe(true)
  await button('编辑').click()
  await expect.element(field).toHaveValue('周五见')
  await field.fill('周六见')
  expect(isKeptFree('保存')).toBe(true)
  await button('保存').click()
  await expect.element(field).not.toBeInTheDocument()
  expect(container).toHaveTextContent('周六见')
  await clock.advance(100)
  expect(computer.asked('queue.updateText')).toMatchObject([{ id: 'q1', text: `周六见\n\n${place}` }])
})

test('what comes back from the computer stays in its order, and can be rewritten once more meanwhile', async () => {
  const { chat, clock, computer, container, list } = await waiting()
  computer.answers['queue.cancel'] = () => sleep(5000, clock)
  const items = ['周五见', '带上伞'].map((text, at) => ({ id: `q${at}`, text }))
  for (const item of items) await chat.pending.keep({ ...item, state: 'queued' })
  await list(...items)
  await button('编辑').first().click()
  await field.fill('周六见')
  await button('保存').click()
  await list()
  const isSaved = () =>
    expect.poll(() => container.textContent).toMatch(/周六见排队中编辑带上伞正在确认送达…/)
  await isSaved()
  await button('编辑').click()
  await field.fill('周日')
  await button('取消').click()
  await isSaved()
  await clock.advance(6000)
  expect(chat.localQueue.snapshot().entries).toMatchObject([{ text: '周六见' }, { text: '带上伞' }])
})

test.each([
  ['from another device', false],
  ['of this phone', true],
])('a message %s that is delivered while it is rewritten is no open editor any more', async (_, isOwn) => {
  const { chat, clock, list } = await waiting()
  if (isOwn) await chat.pending.keep({ id: 'q1', text: '周五见', state: 'queued' })
  await list({ id: 'q1', text: '周五见' })
  await button('编辑').click()
  await field.fill('周六见')
  await list({ id: 'q1', text: '周五见', deliveryWorld: 'code' })
  await expect.element(field).not.toBeInTheDocument()
  await expect.element(page.getByText('已送达')).toBeVisible()
  await clock.advance(100)
  expect(chat.edits.get('q1')).toMatchObject({ text: '周六见' })
})

test('whoever doesn’t see the screen hears that a message waits for the computer', async () => {
  const { chat, clock, computer } = await waiting()
  await chat.pending.keep({ id: 'm1', text: '订票', state: 'unknown' })
  await expect.element(page.getByText('正在确认送达…')).toBeVisible()
  expect(announce).not.toHaveBeenCalled()
  computer.setOnline(false)
  await clock.advance(100)
  await expect.poll(() => vi.mocked(announce).mock.calls).toEqual([['电脑上线后，打开本应用即送达']])
})

test('whoever doesn’t see the screen hears that what they wrote waits for them', async () => {
  const { chat } = await waiting()
  chat.localQueue.setAside('m2', { text: '订票' })
  await expect.element(page.getByText('未发送')).toBeVisible()
  expect(vi.mocked(announce).mock.lastCall).toEqual(['未发送'])
  chat.localQueue.add('m3', { text: '订房' })
  chat.localQueue.hold()
  chat.run.end()
  await expect.element(page.getByText('已暂停排队')).toBeVisible()
  expect(vi.mocked(announce).mock.lastCall).toEqual([expect.stringContaining('已暂停排队')])
})
