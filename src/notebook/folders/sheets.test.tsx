/*
 * Runs the notebook's sheets in a real browser against a real desk and notebook, with only the
 * relay replaced by canned answers. Each test opens a sheet through the desk, as the app does,
 * works it by its visible names, and then looks at what the notebook stored and what the desk
 * said. Failures are made by letting a single notebook call reject.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { randomId } from '#platform/randomId.ts'
import { newNotebookPage, pageOf } from '../notes/note.ts'
import { NotebookDesk, type NotebookSheet } from '../open/NotebookDesk.ts'
import { Notebook } from '../store/Notebook.ts'
import { NotebookSheets } from './NotebookSheets.tsx'

// The tests find headings and buttons by their Chinese names, so the locale must be set before
// anything renders.
setLocale('zh')

/**
 * The relay answers each request with no changes, so notes come only from the test itself. What
 * the desk would tell the user lands in said, and write stores a page and returns the note as
 * stored.
 */
async function openSheets() {
  const notebook = new Notebook(JSON.stringify([randomId(), 'wss://relay.example.org']), {
    request: async () => ({ changes: [], sync_version: 0, hasMore: false }),
    onChanged: () => () => {},
    isSignedIn: () => true,
  })
  const said: string[] = []
  const desk = new NotebookDesk(notebook, { say: (text) => said.push(text) })
  await render(<NotebookSheets desk={desk} />)
  const write = async (title: string) => {
    const content = { document: { page: newNotebookPage(title), history: [] } }
    return (await notebook.save({ id: randomId(), base: undefined, content })).note
  }
  return { desk, notebook, said, write }
}

test('a sheet closes with its note, and a note that is gone is never said to have been moved', async () => {
  const { desk, notebook, said, write } = await openSheets()
  // The intersection narrows the kinds to two that carry a note.
  const sheets: readonly [NotebookSheet['kind'] & ('move' | 'delete'), string][] = [
    ['move', '移动笔记位置'],
    ['delete', '删除这篇笔记？'],
  ]
  for (const [kind, title] of sheets) {
    const note = await write('Plan')
    desk.sheet.open({ kind, note })
    await expect.element(page.getByRole('heading', { name: title })).toBeVisible()
    // Removed behind the sheet's back: nobody presses anything, so the sheet has to notice by
    // itself.
    await notebook.remove(note)
    await expect.element(page.getByRole('heading', { name: title })).not.toBeInTheDocument()
    expect(desk.sheet.snapshot().now).toBeUndefined()
    // The value still describes a note that is gone. Both calls must come to an end without
    // throwing and, as checked after the loop, without a word to the user.
    await desk.move(note, '工作')
    await desk.togglePin(note)
  }
  expect(said).toEqual([])
})

test('what is done with a note of the list leaves the open one alone', async () => {
  const { desk, notebook, write } = await openSheets()
  // One note stays open while the sheets are given the other two, so an action that fell on the
  // open note instead would show.
  const [open, moved, removed] = [await write('Open'), await write('Moved'), await write('Removed')]
  const leave = desk.attend()
  await notebook.syncNow()
  desk.openNote(open)

  desk.sheet.open({ kind: 'move', note: moved })
  await page.getByRole('textbox', { name: '新建文件夹路径' }).fill('工作')
  await page.getByRole('button', { name: '使用' }).click()
  // Polled because the click returns before the move is stored.
  await expect.poll(() => pageOf(notebook.stored(moved.id)!)?.folder).toBe('工作')

  desk.sheet.open({ kind: 'delete', note: removed })
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('「Removed」')
  await page.getByRole('button', { name: '删除笔记' }).click()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()

  const shown = notebook.snapshot().notes.map((note) => [pageOf(note)!.title, pageOf(note)!.folder])
  // Sorted by title, so the order of the list plays no part. The open note still has no folder.
  expect(shown.sort()).toEqual([
    ['Moved', '工作'],
    ['Open', ''],
  ])
  expect(desk.pages.snapshot().open.map(({ id }) => id)).toEqual([open.id])

  // This sheet names no note, so here the open one is meant to change.
  desk.sheet.open({ kind: 'tags' })
  for (const tag of ['a', 'b']) {
    await page.getByRole('textbox', { name: '添加标签' }).fill(tag)
    await page.getByRole('button', { name: '添加', exact: true }).click()
    // The next tag waits for this chip, since adding builds on the tags that the sheet shows; a
    // tag sent too early could be put on a list without the first.
    await expect.element(page.getByRole('button', { name: `移除标签 ${tag}` })).toBeVisible()
  }
  expect(desk.pages.snapshot().open[0]!.snapshot().draft?.tags).toEqual(['a', 'b'])
  leave()
})

test('the name of a folder that the phone can’t store stays in its field', async () => {
  const { desk, notebook, said, write } = await openSheets()
  const field = page.getByRole('textbox')
  const press = (name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
  const note = await write('Plan')
  // Each form builds on the one before: the first makes 工作, the second puts the note in 工作/例会, and
  // the third renames 工作 to 门店. stores names the notebook method that is made to fail.
  const forms = [
    { sheet: { kind: 'newFolder' }, stores: 'createFolder', typed: '工作', submit: '创建' },
    { sheet: { kind: 'move', note }, stores: 'changePage', typed: '工作/例会', submit: '使用' },
    {
      sheet: { kind: 'folder', path: '工作' },
      first: '重命名 / 调整路径',
      stores: 'renameFolder',
      typed: '门店',
      submit: '保存',
    },
  ] as const
  for (const { sheet, stores, typed, submit, ...form } of forms) {
    // Emptied in place, because the desk's callback pushes to this very array.
    said.length = 0
    // Only the next call rejects. After that the spy passes calls on to the real method, so the
    // second press below succeeds with the text still in the field.
    vi.spyOn(notebook, stores).mockRejectedValueOnce(new Error('No room'))
    desk.sheet.open(sheet)
    // The folder sheet starts as a menu; its field appears only after this choice.
    if ('first' in form) await press(form.first)
    await field.fill(typed)
    await press(submit)
    await expect.poll(() => said).toEqual(['No room'])
    await expect.element(field).toHaveValue(typed)
    await press(submit)
    await expect.element(field).not.toBeInTheDocument()
  }
  // 门店/例会 isn't listed, as it came about by moving a note there and was never created as a folder.
  expect(notebook.snapshot().folders).toEqual(['门店'])
  expect(pageOf(notebook.stored(note.id)!)?.folder).toBe('门店/例会')
})

test('the question about a locked note says from when it is', async () => {
  const { desk, notebook } = await openSheets()
  // Content with a cipher has no page to read a title from, so the question must name the note by
  // its date.
  const content = { cipher: { salt: '', iv: '', data: '' } }
  const { note } = await notebook.save({ id: randomId(), base: undefined, content })
  desk.sheet.open({ kind: 'delete', note })
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('「已加密笔记 · 刚刚」')
  await page.getByRole('button', { name: '取消' }).click()
})

test('the question about a note that couldn’t be deleted stays', async () => {
  const { desk, notebook, said, write } = await openSheets()
  const note = await write('Plan')
  // The first attempt fails and the question has to stay, so that the same button can be pressed
  // again.
  vi.spyOn(notebook, 'remove').mockRejectedValueOnce(new Error('No room'))
  desk.sheet.open({ kind: 'delete', note })
  const question = page.getByRole('alertdialog')
  await question.getByRole('button', { name: '删除笔记' }).click()
  await expect.poll(() => said).toEqual(['No room'])
  await question.getByRole('button', { name: '删除笔记' }).click()
  await expect.element(question).not.toBeInTheDocument()
  expect(notebook.snapshot().notes).toEqual([])
})

test('a folder with others in it goes only once somebody knows what goes with it', async () => {
  const { desk, notebook, write } = await openSheets()
  const note = await write('Plan')
  await notebook.changePage(note.id, (page) => ({ ...page, folder: '工作/例会/周会' }))
  await notebook.createFolder('工作/例会/月会')
  // Begins with the same characters as 工作/例会 without lying in it. Matching paths without the slash
  // would count three subfolders instead of two, 周会 and 月会, and take this one away too.
  await notebook.createFolder('工作/例会录音')
  const question = page.getByRole('alertdialog')
  const remove = async (path: string) => {
    desk.sheet.open({ kind: 'folder', path })
    await page.getByRole('button', { name: '移除文件夹（笔记移回上一级）' }).click()
  }
  await remove('工作/例会')
  await expect.element(question).toHaveTextContent(/2 个子文件夹.*移至「工作」/)
  await question.getByRole('button', { name: '取消' }).click()
  // Cancelling must leave the subfolders in place.
  expect(notebook.snapshot().folders).toContain('工作/例会/月会')
  await remove('工作/例会')
  await question.getByRole('button', { name: '移除文件夹' }).click()
  // The whole branch below 工作/例会 is gone, and the note from its depth has moved up to 工作, the
  // parent of the removed folder.
  await expect.poll(() => notebook.snapshot().folders).toEqual(['工作', '工作/例会录音'])
  expect(pageOf(notebook.stored(note.id)!)?.folder).toBe('工作')
  // Nothing lies in this folder, so it goes without a question to answer.
  await remove('工作/例会录音')
  await expect.poll(() => notebook.snapshot().folders).toEqual(['工作'])
})

test('a new folder is named at once, and Escape gives the focus back', async () => {
  const { desk } = await openSheets()
  // Stands outside the sheet and has the focus first, which gives Escape a place to return it to.
  // React doesn't own it, so the test removes it at the end.
  const button = document.createElement('button')
  document.body.append(button)
  button.focus()
  desk.sheet.open({ kind: 'newFolder' })
  await expect.element(page.getByRole('textbox', { name: '文件夹名称' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.elementLocator(button)).toHaveFocus()
  button.remove()
})
