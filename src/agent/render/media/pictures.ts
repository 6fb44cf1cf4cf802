import { useContext } from 'react'
import { HostDocumentContext } from '#markdown/HostDocumentContext.ts'
import type { PictureLoader } from '#media/cards/PictureLoader.ts'
import { dataUrlOf, pictureUrl } from '#media/cards/pictureUrl.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { HostMediaReaderContext } from '../contexts.ts'

/** A picture of a message: its bytes, or where the computer has them. */
export interface MessagePicture extends Pick<ImagePart, 'mediaType' | 'dataBase64' | 'source' | 'name'> {
  /** Its file on the computer; unlike a source it may begin in the working folder. */
  path?: string
  /** Where the relay has it. */
  url?: string
}

export const pictureName = ({ name, path, source }: MessagePicture) => name || path || source || 'image'

/** Where the computer has a picture that came without its bytes. */
export function hostPathOf({ dataBase64, path, source = '' }: MessagePicture) {
  if (dataBase64) return undefined
  return path ?? (/^(?:[/~]|[a-z]:[/\\])/i.test(source) ? source : undefined)
}

/**
 * Turns pictures of messages into what a card fetches once it is seen; nothing where nobody can have them. `key` tells
 * them apart within the card: a picture stays the same when the computer has taken it over from the phone.
 */
export function usePictureLoader(): (picture: MessagePicture, key?: number) => PictureLoader | undefined {
  const read = useContext(HostMediaReaderContext)
  const onReturn = useContext(HostDocumentContext)?.onReturn
  return (picture, key = 0) => {
    const { url: address } = picture
    if (address) return { key: String(key), known: () => address, load: async () => address }
    const path = hostPathOf(picture)
    if (picture.dataBase64) {
      const url = () => pictureUrl(picture)
      return { key: String(key), known: url, load: async () => url() }
    }
    if (!path || !read) return undefined
    const load = async () => {
      const found = await read(path, { preview: true })
      return found ? dataUrlOf(found) : undefined
    }
    return { key: String(key), load, onChance: onReturn }
  }
}
