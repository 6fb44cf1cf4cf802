import { type NotebookNote, type NotebookPage, pageOf } from './note.ts'

/** Tags of what was saved from elsewhere in the app; the first that a page has decides its inbox. */
export const notebookSourceTags = ['来自于AI', '来自于聊天', '来自于网页'] as const

export type SourceTag = (typeof notebookSourceTags)[number]

const labels = {
  来自于AI: ['来自 AI', 'From AI', 'ai'],
  来自于聊天: ['来自聊天', 'From Chat', 'chat'],
  来自于网页: ['来自网页', 'From Web', 'web'],
} as const satisfies Record<SourceTag, readonly string[]>

export const isSourceTag = (tag: string): tag is SourceTag =>
  (notebookSourceTags as readonly string[]).includes(tag)

export function sourceTagLabel(tag: string, english: boolean) {
  const [chinese, inEnglish, tone] = labels[isSourceTag(tag) ? tag : '来自于网页']
  return { label: english ? inEnglish : chinese, tone }
}

export const userTags = (tags: readonly string[]) => tags.filter((tag) => !isSourceTag(tag))

/** Nobody lays folders so deep, but a broken path may be: the tree couldn't be drawn. */
const deepestFolder = 50

export const normalizeFolderPath = (path: string) =>
  path
    .split('/')
    .map((name) => name.trim())
    .filter(Boolean)
    .slice(0, deepestFolder)
    .join('/')

/** The inbox that a page lies in; one in a folder lies in none, nor does a locked note, which shows no page. */
export function noteInboxTag(page: Pick<NotebookPage, 'folder' | 'tags'> | undefined): SourceTag | undefined {
  const source = page && notebookSourceTags.find((tag) => page.tags.includes(tag))
  return source && !normalizeFolderPath(page.folder) ? source : undefined
}

export const movePageToFolder = (page: NotebookPage, folder: string): NotebookPage => ({
  ...page,
  folder: normalizeFolderPath(folder),
  tags: userTags(page.tags),
})

/** The path and all that lie above it: a, a/b, a/b/c. */
export function withAncestors(path: string) {
  const names = path ? path.split('/') : []
  return names.map((_, index) => names.slice(0, index + 1).join('/'))
}

/** The folder that one lies in, '' for one at the top. */
export const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')))

/** Whether a path is that of the folder or lies below it. */
export const isWithin = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`)

export const inOrder = (paths: Iterable<string>) => [...new Set(paths)].sort((a, b) => a.localeCompare(b))

/** Every folder there is: those made by the user, those with notes, and all above them. */
export function folderPaths(notes: readonly NotebookNote[], explicit: readonly string[] = []) {
  const used = notes.flatMap((note) => (note.deleted ? [] : (pageOf(note)?.folder ?? [])))
  const paths = new Set([...explicit, ...used].map(normalizeFolderPath))
  return inOrder([...paths].flatMap(withAncestors))
}

/** The most used first. */
export function tagCounts(notes: readonly NotebookNote[]) {
  const counts = new Map<string, number>()
  for (const note of notes) {
    for (const tag of (!note.deleted && pageOf(note)?.tags) || []) {
      const name = tag.trim()
      if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
    }
  }
  return [...counts]
    .map(([tag, count]) => ({ tag, count }))
    .sort((a, b) => b.count - a.count || a.tag.localeCompare(b.tag))
}

/** Where a folder's path leads after one of them got another name; the rest stays. */
export const renamedPath = (path: string, from: string, to: string) =>
  isWithin(path, from) ? to + path.slice(from.length) : path
