/*
 * Draws conversation pages over a one-button list in a browser and checks where focus and Escape
 * lead. `Chat` holds its own store, so each test starts with no page open; "more" opens 聊天信息, and
 * "last" inside it opens 群成员 on top. The first two tests draw the pages as dialogs, the third as
 * parts of the page beneath.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ChatDetailPage } from './ChatDetailPage.tsx'
import { OpenPages } from './OpenPages.ts'
import { PageStack } from './PageStack.tsx'

function Chat({ page = false }) {
  // Made once per mounted `Chat`, so open pages outlive its renders. A title is its own name:
  // opening the same one twice gives one page.
  const [pages] = useState(() => new OpenPages<string>((title) => title))
  return (
    <div style={{ display: 'flex', height: 300 }}>
      <PageStack
        list={
          <button type="button" onClick={() => pages.open('聊天信息')}>
            more
          </button>
        }
        pages={pages}
        slides
        render={(title, back) => (
          <ChatDetailPage title={title} page={page}>
            <button type="button" onClick={back}>
              back
            </button>
            <button type="button" onClick={() => pages.open('群成员')}>
              last
            </button>
          </ChatDetailPage>
        )}
      />
    </div>
  )
}

test('a page takes the focus, keeps it, and gives it back once it has slid away', async () => {
  const chat = await render(<Chat />)
  const more = chat.getByRole('button', { name: 'more' })
  await more.click()
  await expect.element(chat.getByRole('dialog', { name: '聊天信息' })).toHaveFocus()
  const back = chat.getByRole('button', { name: 'back' })
  // Focus is on the dialog itself, so going backwards has to wrap to its last button, and Tab from
  // there to its first.
  await userEvent.tab({ shift: true })
  await expect.element(chat.getByRole('button', { name: 'last' })).toHaveFocus()
  await userEvent.tab()
  await expect.element(back).toHaveFocus()
  await back.dblClick()
  await expect.element(more).toHaveFocus()
  expect(chat.getByRole('dialog').query()).toBeNull()
})

test('Escape leaves the page on top, one after the other', async () => {
  const chat = await render(<Chat />)
  const more = chat.getByRole('button', { name: 'more' })
  const last = chat.getByRole('button', { name: 'last' })
  await more.click()
  await last.click()
  await expect.element(chat.getByRole('dialog', { name: '群成员' })).toBeVisible()
  // The lower page is a dialog too; finding just one means it is hidden by now.
  await vi.waitFor(() => expect(chat.getByRole('dialog').elements()).toHaveLength(1))
  await userEvent.keyboard('{Escape}')
  // This button stands in the lower page, so one Escape closed only the upper one.
  await expect.element(last).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(more).toHaveFocus()
})

test('a part of the page beneath has a name, and leaves Escape to others', async () => {
  const chat = await render(<Chat page />)
  await chat.getByRole('button', { name: 'more' }).click()
  await expect.element(chat.getByRole('region', { name: '聊天信息' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(chat.getByRole('region', { name: '聊天信息' })).toBeVisible()
})
