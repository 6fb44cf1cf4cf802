import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { randomId } from '#platform/randomId.ts'
import { newNotebookPage } from '../notes/note.ts'
import { NotebookDesk, type NotebookSheet } from '../open/NotebookDesk.ts'
import { Notebook } from '../store/Notebook.ts'
import { NotebookSheets } from './NotebookSheets.tsx'

test('a sheet closes with its note, and a note that is gone is never said to have been moved', async () => {
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: async () => ({ changes: [], sync_version: 0, hasMore: false }),
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  const said: string[] = []
  const desk = new NotebookDesk(notebook, { say: (text) => said.push(text) })
  await render(<NotebookSheets desk={desk} />)
  const sheets: readonly [NotebookSheet['kind'] & ('move' | 'delete'), string][] = [
    ['move', '移动笔记位置'],
    ['delete', '删除这篇笔记？'],
  ]
  for (const [kind, title] of sheets) {
    const content = { document: { page: newNotebookPage('Plan'), history: [] } }
    const { note } = await notebook.save({ id: randomId(), base: undefined, content })
    desk.sheet.open({ kind, note })
    await expect.element(page.getByRole('heading', { name: title })).toBeVisible()
    await notebook.remove(note)
    await expect.element(page.getByRole('heading', { name: title })).not.toBeInTheDocument()
    expect(desk.sheet.snapshot().now).toBeUndefined()
    await desk.move(note, '工作')
    await desk.togglePin(note)
  }
  expect(said).toEqual([])
})
