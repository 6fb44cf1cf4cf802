/*
 * Exports a note as a file on a played iOS phone, first dismissing the share sheet and then using
 * it, to check that a dismissal leaves neither an error nor a toast.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'
import { newNotebookPage } from '../notes/note.ts'

/**
 * vi.mock is moved above the imports, so the function it hands out has to be hoisted too.
 */
const said = vi.hoisted(() => vi.fn())
vi.mock('#ui/layers/toast.ts', () => ({ showToast: said }))

// The phone is played before the modules below load, so that whatever they look up while loading
// finds iOS.
playPhone('ios')
const { Notebook } = await import('../store/Notebook.ts')
const { exportMarkdownFile } = await import('./noteFile.ts')
const { OpenNote } = await import('./OpenNote.ts')

test('a share sheet that is dismissed is neither a failure nor an export', async () => {
  const notebook = new Notebook('["me","wss://relay.example.org"]', {
    request: async () => ({}),
    onChanged: () => () => {},
    isSignedIn: () => false,
  })
  const note = new OpenNote(notebook, newNotebookPage('Plan'))
  const dismissed = exportMarkdownFile(note)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await dismissed
  expect([note.snapshot().error, said.mock.calls]).toEqual([undefined, []])
  const shared = exportMarkdownFile(note)
  await page.getByRole('button', { name: 'Send to another app' }).click()
  await shared
  expect(said).toHaveBeenCalledOnce()
})
