/*
 * Checks in a browser that a slow version can't replace one that was tapped after it. The test
 * holds back the opening of both locked versions and then lets them open in the reverse order of
 * the taps.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Store } from '#shared/Store.ts'
import { type NotebookNote, type NotebookPage, newNotebookPage } from '../notes/note.ts'
import type { NoteArchive } from '../open/NoteArchive.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { NoteHistory } from './NoteHistory.tsx'

/**
 * Adds nothing to Store, and lets the test give a note and an archive a view that stays as it is.
 */
class Fixed<View extends object> extends Store<View> {}

test('of two locked versions that were tapped the last is shown, whichever opens first', async () => {
  // Keeps the resolve function of each promise by its revision, so that the test decides when a
  // version opens.
  const opened = new Map<NotebookNote, (page: NotebookPage) => void>()
  const pageOfRevision = (revision: NotebookNote) =>
    new Promise<NotebookPage>((resolve) => opened.set(revision, resolve))
  const request = async () => ({})
  const note = Object.assign(new Fixed({ history: [], isBusy: false, stored: { version: 3 } }), {
    pageOfRevision,
    notebook: { request },
  })
  const version = (version: number) =>
    ({
      id: 'a',
      version,
      updated: version,
      mutation: null,
      content: { cipher: {} },
    }) as unknown as NotebookNote
  const revisions = [version(2), version(1)]
  const archive = new Fixed({ revisions, before: 0 })
  await render(
    <NoteHistory
      note={note as unknown as OpenNote}
      archive={archive as unknown as NoteArchive}
      onClose={() => {}}
    />,
  )
  for (const name of [/^v2/, /^v1/]) await page.getByRole('button', { name }).click()
  // Version 2 was tapped first and version 1 last, but version 1 opens first here and version 2
  // comes late.
  for (const revision of revisions.toReversed())
    opened.get(revision)!(newNotebookPage(`Version ${revision.version}`))
  await expect.element(page.getByRole('heading', { name: 'Version 1' })).toBeVisible()
  // Leaves the late version a frame in which it could be drawn; without the wait the next check
  // might pass too early.
  await new Promise(requestAnimationFrame)
  await expect.element(page.getByRole('heading', { name: 'Version 2' })).not.toBeInTheDocument()
})
