import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { SessionBook } from './list/SessionBook.ts'
import { SessionList } from './SessionList.tsx'
import { row, testCodeHost } from './testCodeHost.ts'

setLocale('zh')

test('the open conversation closes when it is deleted, and for no other one', async () => {
  const rows = ['a', 'b'].map((id) => row(id))
  const { asked, host } = testCodeHost({
    'sessions.list': () => rows,
    'sessions.delete': ({ id }) => {
      rows.splice(
        rows.findIndex((one) => one.id === id),
        1,
      )
    },
    'system.info': () => ({ home: '/Users/ann' }),
  })
  const onDeleted = vi.fn()
  const nothing = () => {}
  await render(
    <SessionList
      ctl={host.ctl as MultiNodeController}
      host={host.ctl.hosts[0]!}
      book={new SessionBook(host.ctl, 'mac')}
      opened={{ id: 'a' }}
      current="a"
      isBeside
      onPanel={nothing}
      onDeleted={onDeleted}
      onPromoted={nothing}
      onBack={nothing}
    />,
  )
  const remove = async (id: string) => {
    await page.getByRole('button', { name: '会话操作' }).last().click()
    await page.getByRole('menuitem', { name: '删除对话' }).click()
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
    await expect
      .poll(() => asked.flatMap(([method, params]) => (method === 'sessions.delete' ? [params] : [])).at(-1))
      .toEqual({ id })
  }
  await remove('b')
  expect(onDeleted).not.toHaveBeenCalled()
  await remove('a')
  await expect.poll(() => onDeleted).toHaveBeenCalledOnce()
})
