/*
 * Renders the session list in a browser over a scripted computer, drives it by the labels a user
 * sees, and checks the callbacks, the dialogs and what the computer was asked. The last two tests
 * leave the screen out and work on a SessionBook directly. The scripted answers close over arrays
 * and variables of their test, so changing those changes what the computer says next.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { SessionBook } from './list/SessionBook.ts'
import { SessionList } from './SessionList.tsx'
import { row, testCodeHost } from './testCodeHost.ts'

// The queries below go by Chinese labels, so the language has to be set before the first render.
setLocale('zh')

const nothing = () => {}

function show(
  { host }: ReturnType<typeof testCodeHost>,
  props: Partial<Parameters<typeof SessionList>[0]> = {},
) {
  // The given props are spread last, so a test replaces just the defaults it cares about;
  // otherwise "a" is the open session.
  return render(
    <SessionList
      ctl={host.ctl as MultiNodeController}
      host={host.ctl.hosts[0]!}
      book={new SessionBook(host.ctl, 'mac')}
      opened={{ id: 'a' }}
      current="a"
      isBeside
      onPanel={nothing}
      onDeleted={nothing}
      onPromoted={nothing}
      onBack={nothing}
      {...props}
    />,
  )
}

test('the open conversation closes when it is deleted, and for no other one', async () => {
  const rows = ['a', 'b'].map((id) => row(id))
  const computer = testCodeHost({
    'sessions.list': () => rows,
    'sessions.delete': ({ id }) => {
      // Changes the very array that sessions.list hands out, so a list read after the deletion
      // lacks the row.
      rows.splice(
        rows.findIndex((one) => one.id === id),
        1,
      )
    },
    'system.info': () => ({ home: '/Users/ann' }),
  })
  const onDeleted = vi.fn()
  await show(computer, { onDeleted })
  const remove = async (id: string) => {
    // The button is found by position, not by id: with both rows there the last one is b's, and
    // once b is gone it is a's. The poll on the id in the latest delete request proves that the
    // right row was hit.
    await page.getByRole('button', { name: '会话操作' }).last().click()
    await page.getByRole('menuitem', { name: '删除对话' }).click()
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
    await expect
      .poll(() =>
        computer.asked.flatMap(([method, params]) => (method === 'sessions.delete' ? [params] : [])).at(-1),
      )
      .toEqual({ id })
  }
  await remove('b')
  expect(onDeleted).not.toHaveBeenCalled()
  await remove('a')
  await expect.poll(() => onDeleted).toHaveBeenCalledOnce()
})

test('whoever deletes a conversation hears that the assistant still works there', async () => {
  const computer = testCodeHost({
    'sessions.list': () => [row('a'), row('b')],
    'system.info': () => ({ home: '/Users/ann' }),
    'agent.runningSessions': () => [{ runId: 'r', sessionId: 'b', world: 'code' }],
  })
  await show(computer)
  const word = page.getByText('AI 正在这个对话里工作,删除后任务会停止。')
  const choose = async (place: number) => {
    await page.getByRole('button', { name: '会话操作' }).nth(place).click()
    await page.getByRole('menuitem', { name: '删除对话' }).click()
  }
  // Place 1 is b, where the run is going on; place 0 is a, which has none.
  await choose(1)
  await expect.element(word).toBeVisible()
  await page.getByRole('button', { name: '取消' }).click()
  await choose(0)
  // Waiting for the question about a first shows that its dialog is up. Without that, the missing
  // warning could just mean that nothing had rendered yet.
  await expect.element(page.getByText('确定删除「Title a」？')).toBeVisible()
  expect(word.query()).toBeNull()
})

test('a new name that is refused once its sheet is closed stands in the next one', async () => {
  // Replaced by the promise's own reject once the rename is asked for, so the test decides when it
  // fails.
  let refuse = (_error: Error) => {}
  await show(
    testCodeHost({
      'sessions.list': () => [row('a')],
      'sessions.rename': () => new Promise((_, reject) => (refuse = reject)),
      'system.info': () => ({ home: '/Users/ann', capabilities: ['session-rename'] }),
    }),
  )
  const field = page.getByRole('textbox', { name: '对话名称' })
  const rename = async () => {
    await page.getByRole('button', { name: '会话操作' }).click()
    await page.getByRole('menuitem', { name: '重命名' }).click()
  }
  await rename()
  await field.fill('月报')
  await page.getByRole('button', { name: '保存' }).click()
  // The sheet is closed while the request is still open, so the refusal arrives with no sheet to
  // show it.
  await page.getByRole('button', { name: '关闭' }).last().click()
  refuse(new Error('磁盘已满'))
  await expect.element(page.getByText('改名没成功：磁盘已满')).toBeVisible()
  await rename()
  await expect.element(field).toHaveValue('月报')
  // Cancelling gives up the kept name, so the sheet after it starts from the row's title again.
  await page.getByRole('button', { name: '取消' }).click()
  await rename()
  await expect.element(field).toHaveValue('Title a')
})

/**
 * The id of the conversation that begin opens in one fixed folder, or an empty text when the panel
 * is no chat.
 */
function begunIn(book: SessionBook) {
  const panel = book.begin('/w/app')
  return panel.kind === 'chat' ? panel.id : ''
}

test('a conversation that has become an AI colleague’s is no new one in its folder', async () => {
  const book = new SessionBook(testCodeHost({ 'sessions.list': () => [] }).host.ctl, 'mac')
  const id = begunIn(book)
  // Shows that the same conversation is normally taken up again; without this the different id
  // after the promotion would prove nothing.
  expect(begunIn(book)).toBe(id)
  await book.actions.promoted(id)
  expect(begunIn(book)).not.toBe(id)
})

test('neither is one that has left the list without the phone', async () => {
  const rows: object[] = []
  const book = new SessionBook(testCodeHost({ 'sessions.list': () => rows }).host.ctl, 'mac')
  const id = begunIn(book)
  rows.push(row(id))
  await book.sessions.reload()
  // The list is read once with the plain row and once with a colleagueId on it, so the book learns
  // of the change from the list alone, without a call to promoted.
  rows[0] = row(id, 0, { colleagueId: 'c' })
  await book.sessions.reload()
  expect(begunIn(book)).not.toBe(id)
})
