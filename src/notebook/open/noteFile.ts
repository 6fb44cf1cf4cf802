/*
 * Gets the text of an open note out of the app, as Markdown on the clipboard or as an .md file. It
 * takes the draft, not the stored note, so words that aren't stored yet go along. Copying and
 * exporting both run through `report`, which does the work inside `note.work` and says so when it
 * succeeded; `copyToLeave` asks first, for a note that can't be stored.
 */
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { notebookTr } from '../notebookTr.ts'
import type { NotebookPage } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import type { OpenNote } from './OpenNote.ts'

function wholeMarkdown({ title, markdown }: NotebookPage) {
  const heading = title.trim()
  return heading ? `# ${heading}\n\n${markdown}` : markdown
}

/**
 * The cut comes before the ending is added, so a long title can't lose its ".md". A title "a/b"
 * becomes "a_b.md".
 */
const markdownFileName = (page: NotebookPage) =>
  `${noteTitle(page, 'note')
    .replace(/[\\/:*?"<>|]/g, '_')
    .slice(0, 60)}.md`

export const copyMarkdown = (note: OpenNote) =>
  report(note, '已复制 Markdown', async (page) => {
    if (!(await copyToClipboard(wholeMarkdown(page)))) throw new Error('无法复制到剪贴板')
  })

/** Lets somebody leave a note that can't be stored, with its text on the clipboard. */
export async function copyToLeave(note: OpenNote) {
  const { draft, error } = note.snapshot()
  const stored = new AbortController()
  // If a store succeeds while the question is open, `until` withdraws it: leaving is fine then,
  // though nothing was copied.
  const stop = note.subscribe(() => {
    if (!note.snapshot().isDirty) stored.abort()
  })
  const isCopied = await confirmDialog({
    title: notebookTr('这篇笔记没能存到手机上'),
    message: error,
    confirmText: notebookTr('复制全文并离开'),
    until: stored.signal,
    act: async () =>
      (await copyToClipboard(wholeMarkdown(draft!))) ? undefined : notebookTr('无法复制到剪贴板'),
  })
  stop()
  return isCopied || stored.signal.aborted
}

export const exportMarkdownFile = (note: OpenNote) =>
  report(note, '已导出 .md 文件', (page) =>
    saveFileFromBase64(
      bytesToBase64(new TextEncoder().encode(wholeMarkdown(page))),
      markdownFileName(page),
      'text/markdown;charset=utf-8',
    ),
  )

async function report(note: OpenNote, done: string, action: (page: NotebookPage) => Promise<void>) {
  const { draft } = note.snapshot()
  if (!draft) return
  let isCancelled = false
  const isDone = await note.work(() =>
    action(draft).catch((error: unknown) => {
      // A dismissed share sheet is swallowed here, or `note.work` would see a failure. The flag
      // then keeps the toast away.
      isCancelled = isShareCancelled(error)
      if (!isCancelled) throw error
    }),
  )
  if (isDone && !isCancelled) showToast(notebookTr(done))
}
