/*
 * Checks which revisions a NoteArchive asks for, with a fake note whose stored record is replaced
 * between the steps.
 */
import { expect, test } from 'vitest'
import { NoteArchive } from '../open/NoteArchive.ts'
import type { OpenNote } from '../open/OpenNote.ts'

test('earlier versions are those of the note as it is by then, also once its text has become another note', async () => {
  let stored = { id: 'plan', version: 1 }
  const asked: unknown[] = []
  const revisions = async ({ id }: { id: string }, before: number) => {
    asked.push([id, before])
    return { rows: [], next: before - 30 }
  }
  const note = {
    snapshot: () => ({ stored }),
    work: (read: () => unknown) => read(),
    notebook: { revisions },
  }
  const archive = new NoteArchive(note as unknown as OpenNote)
  // Replaced after the archive was made, so the first load must ask from 80. The fake answers with
  // 50 as next, and the second load goes on from there for "plan", though "copy" is stored by
  // then.
  stored = { id: 'plan', version: 80 }
  await archive.load()
  stored = { id: 'copy', version: 0 }
  await archive.load()
  expect(asked).toEqual([
    ['plan', 80],
    ['plan', 50],
  ])
  expect(archive.snapshot().before).toBe(20)
})
