import type { KnowledgeDocument } from './documentRecords.ts'

export interface Folder {
  path: string
  name: string
  /** How many documents lie in it and below. */
  count: number
}

interface Node extends Folder {
  folders: string[]
  docs: KnowledgeDocument[]
}

export type TreeRow = { depth: number } & (
  | { folder: Folder; document?: never }
  | { document: KnowledgeDocument; folder?: never }
)

/** A folder and all those that hold it, the outermost first; none for the library itself. */
function foldersAbove(path: string): readonly string[] {
  const parts = path.split('/')
  return path ? parts.map((_, at) => parts.slice(0, at + 1).join('/')) : []
}

export const parentFolder = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))

function nodesOf(docs: readonly KnowledgeDocument[]) {
  const nodes = new Map<string, Node>()
  const nodeAt = (path: string) => {
    const known = nodes.get(path)
    if (known) return known
    const node = { path, name: path.slice(path.lastIndexOf('/') + 1), count: 0, folders: [], docs: [] }
    nodes.set(path, node)
    if (path) nodeAt(parentFolder(path)).folders.push(path)
    return node
  }
  nodeAt('')
  for (const doc of docs) {
    nodeAt(doc.folder).docs.push(doc)
    for (const path of foldersAbove(doc.folder)) nodeAt(path).count++
  }
  for (const { folders } of nodes.values()) folders.sort((a, b) => a.localeCompare(b))
  return nodes
}

/** What is seen of a library while these folders are open. */
export function treeRows(docs: readonly KnowledgeDocument[], open: ReadonlySet<string>): readonly TreeRow[] {
  const nodes = nodesOf(docs)
  const rows: TreeRow[] = []
  const add = (path: string, depth: number) => {
    const { folders, docs } = nodes.get(path)!
    for (const folder of folders) {
      rows.push({ folder: nodes.get(folder)!, depth })
      if (open.has(folder)) add(folder, depth + 1)
    }
    for (const document of docs) rows.push({ document, depth })
  }
  add('', 0)
  return rows
}

/** Where one is in a library, and what of it is unfolded. */
export interface TreePlace {
  /** Empty for the library itself. */
  folder: string
  open: ReadonlySet<string>
  /** Nothing of the tree is shown. */
  isFolded: boolean
}

export const treeTop: TreePlace = { folder: '', open: new Set(), isFolded: false }

/** Goes to a folder, which is in sight then; itself it is unfolded or folded up when that is said. */
export function goToFolder({ open }: TreePlace, folder: string, isOpen?: boolean): TreePlace {
  const next = new Set([...open, ...foldersAbove(parentFolder(folder))])
  if (isOpen) next.add(folder)
  if (isOpen === false) next.delete(folder)
  return { folder, open: next, isFolded: false }
}
