import { lastSegment } from '../../files/paths.ts'
import { inlineName, splitAttachmentBlocks } from './attachments.ts'

/** How a message names what the computer doesn't have yet. */
const recordingScheme = 'recording:'
const fileScheme = 'upload:'

export const sourceOnPhone = (voiceId: string) => recordingScheme + voiceId

/** The id of a recording that is still on this phone. */
export const recordingOnPhone = (source: string | undefined) =>
  source?.startsWith(recordingScheme) ? source.slice(recordingScheme.length) : undefined

export const refOnPhone = ({ id, name }: { id: string; name: string }) =>
  `${fileScheme}${id}/${lastSegment(inlineName(name)) || 'file'}`

/** The id of a file that is still to be uploaded. */
export const fileOnPhone = (ref: string) =>
  ref.startsWith(fileScheme) ? ref.slice(fileScheme.length).split('/', 1)[0] : undefined

const refsIn = (text: string) => {
  const { files, videos } = splitAttachmentBlocks(text)
  return [...files, ...videos]
}

/** The ids of all such files that a text names. */
export const filesOnPhone = (text: string) => refsIn(text).flatMap((ref) => fileOnPhone(ref) ?? [])

/** All files that a text names: by their ids while they are still to be uploaded, the others by their names there. */
export const namedFiles = (text: string) => refsIn(text).map((ref) => fileOnPhone(ref) ?? ref)
