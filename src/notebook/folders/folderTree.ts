/*
 * Turns notes and folder paths into the flat rows of a tree. Notes are sorted before they are
 * grouped by folder, and as grouping keeps their order, each folder shows its own in the chosen
 * sort. addLevel then walks the groups from the root down, with folders ahead of the notes beside
 * them.
 */
import { isPinned, sortedNotes } from '../list/noteLists.ts'
import { folderPaths, normalizeFolderPath, parentOf, withAncestors } from '../notes/folders.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'
import type { ListChoice } from '../open/ListChoice.ts'

export type TreeRow =
  | { key: string; kind: 'folder'; path: string; depth: number; count: number; isOpen: boolean }
  | { key: string; kind: 'note'; note: NotebookNote; depth: number }
  /** Stands in an open folder that has nothing. */
  | { key: string; kind: 'nothing'; path: string; depth: number }

/**
 * 'a/b' gives 'b'. Without a slash lastIndexOf is -1, so the slice starts at 0 and keeps the whole
 * name.
 */
export const folderName = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** A locked note doesn't tell its folder. */
const folderOf = (note: NotebookNote) => normalizeFolderPath(pageOf(note)?.folder ?? '')

function grouped<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

/** The pinned notes, and the rows of all folders that are open with their notes; pinned ones stand there too. */
export function folderTree(
  notes: readonly NotebookNote[],
  explicit: readonly string[],
  { sort, collapsed }: Pick<ListChoice, 'sort' | 'collapsed'>,
) {
  const sorted = sortedNotes(notes, sort)
  const notesIn = grouped(sorted, folderOf)
  const foldersIn = grouped(folderPaths(notes, explicit), parentOf)
  const counts = new Map<string, number>()
  // A folder also counts what lies in the folders below it: 2 notes in a and 3 in a/b give 5 for a
  // and 3 for a/b.
  for (const [folder, { length }] of notesIn) {
    for (const path of withAncestors(folder)) counts.set(path, (counts.get(path) ?? 0) + length)
  }

  const rows: TreeRow[] = []
  const addLevel = (parent: string, depth: number) => {
    for (const path of foldersIn.get(parent) ?? []) {
      const isOpen = !collapsed.has(path)
      const count = counts.get(path) ?? 0
      rows.push({ key: `folder ${path}`, kind: 'folder', path, depth, count, isOpen })
      // A shut folder adds no rows for what is in it, at any depth, but its count still tells of
      // it.
      if (!isOpen) continue
      if (foldersIn.has(path) || notesIn.has(path)) addLevel(path, depth + 1)
      else rows.push({ key: `nothing ${path}`, kind: 'nothing', path, depth })
    }
    for (const note of notesIn.get(parent) ?? []) rows.push({ key: note.id, kind: 'note', note, depth })
  }
  addLevel('', 0)
  // A pinned note may stand in its folder as well, so this row needs a key of its own.
  const pinned = sorted
    .filter(isPinned)
    .map((note): TreeRow => ({ key: `pinned ${note.id}`, kind: 'note', note, depth: 0 }))
  return { pinned, rows }
}
