import { sameJson } from '#shared/sameJson.ts'
import { normalizeFolderPath } from './folders.ts'
import type { NotebookPage } from './note.ts'

/** A page as it is stored, whatever was typed. */
export const normalPage = ({ title, folder, tags, pinned, ...page }: NotebookPage): NotebookPage => ({
  ...page,
  title: title.trim(),
  folder: normalizeFolderPath(folder),
  tags: [...new Set(tags.map((tag) => tag.replace(/^#+/, '').trim()).filter(Boolean))],
  pinned: Boolean(pinned),
})

export const samePage = (one: NotebookPage | undefined, other: NotebookPage | undefined) =>
  one !== undefined &&
  other !== undefined &&
  one.title === other.title &&
  one.folder === other.folder &&
  one.markdown === other.markdown &&
  Boolean(one.pinned) === Boolean(other.pinned) &&
  sameJson(one.tags, other.tags)

/** Whether there is anything to keep of a new page. The place where it was begun has given it its folder and tags. */
export const isWritten = ({ folder, tags, ...page }: NotebookPage, begun: NotebookPage | undefined) =>
  pageHasContent({
    ...page,
    folder: folder === begun?.folder ? '' : folder,
    tags: tags.filter((tag) => !begun?.tags.includes(tag)),
  })

const pageHasContent = ({ title, folder, tags, markdown, pinned }: NotebookPage) =>
  pinned || [title, folder, markdown, ...tags].some((text) => text.trim() !== '')
