import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { showToast } from '#ui/layers/toast.ts'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { notebookTr } from '../notebookTr.ts'
import type { NotebookPage } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import type { OpenNote } from './OpenNote.ts'

export function wholeMarkdown({ title, markdown }: NotebookPage) {
  const heading = title.trim()
  return heading ? `# ${heading}\n\n${markdown}` : markdown
}

export const markdownFileName = (page: NotebookPage) =>
  `${noteTitle(page, 'note')
    .replace(/[\\/:*?"<>|]/g, '_')
    .slice(0, 60)}.md`

export const copyMarkdown = (note: OpenNote) =>
  report(note, '已复制 Markdown', async (page) => {
    if (!(await copyToClipboard(wholeMarkdown(page)))) throw new Error('无法复制到剪贴板')
  })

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
  if (draft && (await note.work(() => action(draft)))) showToast(notebookTr(done))
}
