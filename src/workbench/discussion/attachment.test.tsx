/*
 * Checks how a comment's attachment is shown, saved and opened, and what a reader sees while that
 * runs or fails. The first two tests draw it with spied file calls, so that each failure and delay
 * can be staged. The last one uses a real `FileClient` with only `fetch` held back, because there
 * the state has to outlive the component.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { FileClient } from '../files/FileClient.ts'
import type { CommentFile } from '../records/comment.ts'
import type { Workbench } from '../Workbench.ts'
import { CommentAttachment } from './CommentAttachment.tsx'

setLocale('zh')

/**
 * A data URL, so that the picture loads without a network; its size makes it count as visible.
 */
const dot =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="200" height="100"%3E%3Crect width="200" height="100"/%3E%3C/svg%3E'

/**
 * Each call makes its own spies, so counts start at zero even when the result is drawn into the
 * same screen again. What is passed in `file` wins over the defaults.
 */
function show(file: Partial<CommentFile>) {
  const files = {
    comment: vi.fn(async () => ({ url: dot })),
    download: vi.fn(async () => {}),
    openCommentFile: vi.fn(async () => {}),
  }
  const workbench = { files, signIn: { ctl: {} } } as unknown as Workbench
  const whole: CommentFile = { fileId: 'f', name: 'a.png', size: 2048, kind: 'image', ...file }
  return { files, ui: <CommentAttachment workbench={workbench} cardId="r" commentId="c" file={whole} /> }
}

test('a picture that doesn’t come says why, comes with a second try, and can be saved', async () => {
  const { files, ui } = show({})
  // Only the first call fails; the next one falls back to `dot`, which is what the retry gets.
  files.comment.mockRejectedValueOnce(new Error('文件已过期'))
  const screen = await render(ui)
  await expect.element(screen.getByRole('alert')).toHaveTextContent('文件已过期')
  await screen.getByRole('button', { name: '重试' }).click()
  await expect.element(screen.getByRole('img', { name: 'a.png' })).toBeVisible()
  files.download.mockRejectedValueOnce(new Error('没有网络'))
  await screen.getByRole('button', { name: '下载 a.png (2 KB)' }).click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('没有网络')
  await screen.getByRole('button', { name: '重试' }).click()
  // The retry after a failed download has to ask for the same file of the same comment, hence the
  // same arguments twice.
  const wanted = ['r', 'c', expect.objectContaining({ fileId: 'f' })]
  await expect.poll(() => files.download.mock.calls).toEqual([wanted, wanted])
  expect(screen.getByRole('alert').elements()).toEqual([])
})

test('a film can be saved, a document opened, and what has expired is only named', async () => {
  const film = show({ name: 'a.mp4', kind: 'video' })
  const screen = await render(film.ui)
  const saving = heldReply<void>()
  // The download stays open until `give`, which leaves time to see the button disabled in between.
  film.files.download.mockReturnValueOnce(saving.reply)
  const save = screen.getByRole('button', { name: '打开文件 a.mp4' })
  await save.click()
  expect(film.files.download).toHaveBeenCalledOnce()
  await expect.element(save).toBeDisabled()
  saving.give()
  await expect.element(save).toBeEnabled()
  const text = show({ name: 'a.pdf', kind: 'file' })
  await screen.rerender(text.ui)
  await screen.getByRole('button', { name: '打开文件 a.pdf' }).click()
  expect(text.files.openCommentFile).toHaveBeenCalledOnce()
  // A picture would otherwise be fetched as soon as it is drawn; an expired one mustn't ask for
  // its address.
  const old = show({ expired: true })
  await screen.rerender(old.ui)
  await expect.element(screen.getByText('a.png · 已过期')).toBeVisible()
  expect(old.files.comment).not.toHaveBeenCalled()
})

test('a file goes on coming when its discussion is left: whoever returns sees that, and it is told if it fails', async () => {
  const { give, reply } = heldReply<Response>()
  // Holds the one download open across two visits, until the test answers it.
  vi.spyOn(window, 'fetch').mockReturnValueOnce(reply)
  const ctl = { account: '', username: 'ann', httpAuth: () => ({ base: 'https://relay.test', token: 't' }) }
  const commentFile = async () => ({ url: '/app/im/file/f?ticket=1', name: 'a.zip' })
  const files = new FileClient({ ctl, isCurrent: () => true }, { commentFile }, systemClock)
  const file: CommentFile = { fileId: 'f', name: 'a.zip', size: 2048, kind: 'file' }
  const workbench = { files } as unknown as Workbench
  const visit = () => render(<CommentAttachment workbench={workbench} cardId="r" commentId="c" file={file} />)
  const button = page.getByRole('button', { name: '打开文件 a.zip' })
  const first = await visit()
  await button.click()
  await expect.element(button).toBeDisabled()
  await first.unmount()
  // The two visits share nothing but the workbench with its `FileClient`, so a button that is
  // disabled at once shows that the client remembers the download.
  const second = await visit()
  await expect.element(button).toBeDisabled()
  await second.unmount()
  // Nothing is mounted at this moment: the failure has to be told outside the attachment, and is
  // therefore looked for on the whole page.
  give(new Response('', { status: 500 }))
  await expect.element(page.getByRole('status')).toHaveTextContent('下载失败 (HTTP 500)a.zip')
  await visit()
  await expect.element(button).toBeEnabled()
})
