/*
 * Pages through pictures on the whole screen and gathers their bytes in a map by path. At each
 * turn the neighbours are asked for as previews and the current one both as a preview and in full,
 * so something small can stand there until the whole arrives. Sources, media type and the offer of
 * the original are all worked out from that map at render. Forwarding and reporting close the
 * viewer first.
 */
import { useContext, useEffect, useState } from 'react'
import type { HostImage } from '#files/computer/HostMediaCache.ts'
import { useTr } from '#i18n/locale.ts'
import { dataUrlOf, pictureUrl } from '#media/cards/pictureUrl.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { mediaSourceItem } from '#shared/media/mediaItems.ts'
import { AiReportContext, ForwardContext, HostMediaReaderContext } from '../contexts.ts'
import { hostPathOf, type MessagePicture } from './pictures.ts'

interface Props {
  images: readonly MessagePicture[]
  /** Which of them is shown first. */
  start?: number
  /** What is seen of that one already. */
  shown?: string
  onClose: () => void
}

/** The pictures of a message on the whole screen, each in full as soon as the computer has sent it. */
export function DeckImageViewer({ images, start = 0, shown, onClose }: Props) {
  const tr = useTr()
  const read = useContext(HostMediaReaderContext)
  const report = useContext(AiReportContext)
  const forward = useContext(ForwardContext)
  const [index, setIndex] = useState(start)
  // Each change makes a new Map, because React sees a change only by a new reference.
  const [loaded, setLoaded] = useState<ReadonlyMap<string, HostImage>>(new Map())
  // The index is held within the list again here, in case the list has become shorter since the
  // last turn.
  const image = images[Math.min(index, images.length - 1)]!
  const path = hostPathOf(image)

  const load = async (path: string, preview: boolean) => {
    // A failed read ends as undefined, as does a missing reader, so the calls from the effect
    // never reject.
    const found = await read?.(path, { preview }).catch(() => undefined)
    // Answers may come in any order: a full picture replaces a preview, but a late preview never
    // replaces a full picture.
    const isBetter = (known: HostImage | undefined) => !known || (known.preview && !found!.preview)
    if (found) setLoaded((now) => (isBetter(now.get(path)) ? new Map(now).set(path, found) : now))
    return found
  }
  // Those beside it come in small, so that there is something to turn to.
  const around = [index - 1, index, index + 1].flatMap((at) => (images[at] && hostPathOf(images[at])) ?? [])
  // The list of neighbours is new at every render, so the effect depends on its joined paths
  // instead. With index 0 of three pictures on the computer, -1 finds nothing and the paths of 0
  // and 1 remain.
  useEffect(() => {
    for (const path of around) void load(path, true)
    if (path) void load(path, false)
  }, [around.join('\n'), path])

  // Bytes within the message come first; an empty dataBase64 counts as none and leads to the map.
  const bytesOf = (image: MessagePicture | undefined) =>
    image?.dataBase64 ? image : image && loaded.get(hostPathOf(image) ?? '')
  // Bytes win over an address, and what was already seen serves only the picture the viewer began
  // with.
  const srcAt = (at: number) => {
    const bytes = bytesOf(images[at])
    return bytes ? pictureUrl(bytes) : (images[at]?.url ?? (at === start ? shown : undefined))
  }
  // Offered only while the map holds a preview for this path, which is why path is certain here.
  // It throws when nothing comes, so that the caller learns of the failure.
  const loadOriginal = async () => {
    const whole = await load(path!, false)
    if (!whole) throw new Error(tr('原图这一刻读不到'))
    return { src: dataUrlOf(whole), mediaType: whole.mediaType }
  }
  const isSmall = path !== undefined && loaded.get(path)?.preview !== undefined
  return (
    <ImageViewerPortal
      src={srcAt(index) ?? ''}
      mediaType={(bytesOf(image) ?? image).mediaType}
      duoImFullscreen
      page={images.length > 1 ? { index, count: images.length } : undefined}
      onPage={(step) => setIndex(Math.min(images.length - 1, Math.max(0, index + step)))}
      srcAt={srcAt}
      original={isSmall ? loadOriginal : undefined}
      onForward={
        forward &&
        (() => {
          onClose()
          forward({ text: '', images: [{ ...image, source: hostPathOf(image) }] })
        })
      }
      onReport={
        report &&
        (() => {
          onClose()
          report(mediaSourceItem('image', image))
        })
      }
      onClose={onClose}
    />
  )
}
