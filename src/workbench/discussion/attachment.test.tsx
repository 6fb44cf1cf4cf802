import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { heldReply } from '#relay/testRelay.ts'
import type { CommentFile } from '../records/comment.ts'
import type { Workbench } from '../Workbench.ts'
import { CommentAttachment } from './CommentAttachment.tsx'

setLocale('zh')

const dot =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="200" height="100"%3E%3Crect width="200" height="100"/%3E%3C/svg%3E'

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
  files.comment.mockRejectedValueOnce(new Error('文件已过期'))
  const screen = await render(ui)
  await expect.element(screen.getByRole('alert')).toHaveTextContent('文件已过期')
  await screen.getByRole('button', { name: '重试' }).click()
  await expect.element(screen.getByRole('img', { name: 'a.png' })).toBeVisible()
  files.download.mockRejectedValueOnce(new Error('没有网络'))
  await screen.getByRole('button', { name: '下载 a.png (2 KB)' }).click()
  await expect.element(screen.getByRole('alert')).toHaveTextContent('没有网络')
  await screen.getByRole('button', { name: '重试' }).click()
  await expect
    .poll(() => files.download.mock.calls)
    .toEqual([
      ['r', 'c', 'f'],
      ['r', 'c', 'f'],
    ])
  expect(screen.getByRole('alert').elements()).toEqual([])
})

test('a film can be saved, a document opened, and what has expired is only named', async () => {
  const film = show({ name: 'a.mp4', kind: 'video' })
  const screen = await render(film.ui)
  const saving = heldReply<void>()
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
  const old = show({ expired: true })
  await screen.rerender(old.ui)
  await expect.element(screen.getByText('a.png · 已过期')).toBeVisible()
  expect(old.files.comment).not.toHaveBeenCalled()
})
