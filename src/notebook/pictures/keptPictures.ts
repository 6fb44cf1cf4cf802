import { ResponseShelf } from '#files/ResponseShelf.ts'
import type { NotebookNote } from '../notes/note.ts'

/** Pictures of notes that were seen on this phone, by their ids. */
export const keptPictures = new ResponseShelf('tovra-notebook-pictures-v1')

const dropped = new Set<string>()

/** Takes the pictures of locked notes off the phone, where anybody could look at them. */
export async function dropLockedPictures(notes: Iterable<Pick<NotebookNote, 'attachments' | 'content'>>) {
  const locked = [...notes].flatMap(({ attachments = [], content }) => (content.cipher ? attachments : []))
  const ids = locked.filter((id) => !dropped.has(id))
  if (!ids.length) return
  for (const id of ids) dropped.add(id)
  await keptPictures.remove(ids.map((id) => `/${id}`))
}
