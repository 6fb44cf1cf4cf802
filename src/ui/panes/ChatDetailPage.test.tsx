import { useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ChatDetailPage, type DetailPageHandle, popDetailPage } from './ChatDetailPage.tsx'

function Chat({ onClosed = () => {}, page = false }) {
  const [open, setOpen] = useState(false)
  const detail = useRef<DetailPageHandle>(null)
  const close = () =>
    popDetailPage(detail, () => {
      setOpen(false)
      onClosed()
    })
  return (
    <div style={{ position: 'relative', height: 300 }}>
      <button type="button" onClick={() => setOpen(true)}>
        more
      </button>
      {open && (
        <ChatDetailPage ref={detail} title="聊天信息" page={page}>
          <button type="button" onClick={close}>
            back
          </button>
          <button type="button">last</button>
        </ChatDetailPage>
      )}
    </div>
  )
}

test('a page takes the focus, keeps it, and gives it back once it has slid away', async () => {
  const closed = vi.fn()
  const chat = await render(<Chat onClosed={closed} />)
  await chat.getByRole('button', { name: 'more' }).click()
  await expect.element(chat.getByRole('dialog', { name: '聊天信息' })).toBeVisible()
  const back = chat.getByRole('button', { name: 'back' })
  await expect.element(back).toHaveFocus()
  await userEvent.tab({ shift: true })
  await expect.element(chat.getByRole('button', { name: 'last' })).toHaveFocus()
  await userEvent.tab()
  await expect.element(back).toHaveFocus()
  await back.dblClick()
  await expect.element(chat.getByRole('button', { name: 'more' })).toHaveFocus()
  expect(closed).toHaveBeenCalledTimes(1)
  expect(chat.getByRole('dialog').query()).toBeNull()
})

test('a part of the page beneath lets the focus go', async () => {
  const chat = await render(<Chat page />)
  await chat.getByRole('button', { name: 'more' }).click()
  await expect.element(chat.getByRole('region', { name: '聊天信息' })).toBeVisible()
  await userEvent.tab({ shift: true })
  await expect.element(chat.getByRole('button', { name: 'more' })).toHaveFocus()
})
