import type { PickedMedia } from './PickedMedia.ts'

/** An address that shows a photo which was picked in an earlier run of the app: the phone's own are gone by then. */
export async function readPictureUrl({ readFile }: PickedMedia): Promise<string> {
  const read = await readFile()
  if (!read.ok) throw new Error(read.reason)
  return URL.createObjectURL(read.file)
}
