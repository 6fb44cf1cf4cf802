/*
 * Draws the messages that carry a file, from voice and stickers to plain files. The file card is
 * the common fallback: pictures and audio build one from their own message by changing the kind,
 * then pass it on or show it instead. How far a sending has come is read from message.local for
 * the message and from the transfers store for the file, joined by file id. RecordContext tells
 * whether a body stands in the thread or in a forwarded record, which changes some controls.
 */
import { useContext, useRef } from 'react'
import { needsSystemPreview } from '#files/phone/systemPreview.ts'
import { isLocalFileId } from '#files/relay/chatFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { AudioFileBubble, canPlayAudioName } from '#media/audio/messages/AudioFileBubble.tsx'
import { VoiceBubble } from '#media/audio/messages/VoiceBubble.tsx'
import { chatPicture, chatSticker, chatVideoPoster } from '#media/cards/chatPictures.ts'
import { FileCard } from '#media/cards/FileCard.tsx'
import { ImgBubble } from '#media/cards/ImgBubble.tsx'
import { UploadProgressRing } from '#media/cards/UploadProgressRing.tsx'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { VideoBubble } from '#media/cards/VideoBubble.tsx'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { isPrivateAiChat } from '#shared/im/conversationIds.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'
import { videoOpeningOf } from '../../viewers/VideoOpening.ts'
import { openStacksOf } from '../OpenStacks.ts'
import { RecordContext } from '../RecordContext.ts'
import { useFileState } from '../useFileState.ts'
import { useResend } from '../useResend.ts'
import styles from './bodies.module.css'
import type { BodyProps } from './MessageBody.tsx'

export function VoiceMessage({ content: { file }, message, mine, stamp }: BodyProps<'voice'>) {
  const { ctl, messaging } = useIm()
  return (
    <VoiceBubble
      ctl={ctl}
      fileId={file.fileId}
      name={file.name}
      durationMs={file.durationMs ?? 0}
      mine={mine}
      sending={message.local !== undefined}
      me={messaging.signIn.me}
      stamp={stamp}
    />
  )
}

export function StickerMessage({ content: { file } }: BodyProps<'sticker'>) {
  const tr = useTr()
  const { ctl } = useIm()
  const place = useRef<HTMLDivElement>(null)
  // The ref sits on the wrapper, which is drawn with or without a picture, so there is an element
  // to watch before any url exists. Until then, the icon holds the place.
  const { broken, url } = useLoadedPicture(chatSticker(ctl, file.fileId), useSeenOnce(place))
  return (
    <div ref={place} className={styles.sticker}>
      {url ? <GivenPicture src={url} alt={tr('[表情]')} onError={broken} /> : <Icon name="smile" size={28} />}
    </div>
  )
}

export function PictureMessage(props: BodyProps<'image'>) {
  const { content, message } = props
  const { file } = content
  const { ctl } = useIm()
  const visit = useVisit()
  // Outside a record the context is undefined. The viewer is told which of the two it opens from,
  // and the button that folds a batch is left out in records. In the thread only the picture with
  // index 0 carries it, so a batch of five gets one button, not five.
  const isInChat = useContext(RecordContext) === undefined
  return (
    <div className={styles.picture}>
      <div className={styles.veiled}>
        <ImgBubble
          picture={chatPicture(ctl, file.fileId, file.name)}
          name={file.name}
          dims={file.image && { width: file.image.width, height: file.image.height }}
          onOpen={message.local === 'failed' ? undefined : () => visit.openImageViewer(message, isInChat)}
          file={<FileMessage {...props} content={{ ...content, kind: 'file' }} />}
        />
        <Upload message={message} file={file} />
      </div>
      {isInChat && file.batch?.i === 0 && <FoldButton batch={file.batch.id} />}
    </div>
  )
}

/** Puts pictures that were sent together back into their pile. */
function FoldButton({ batch }: { batch: string }) {
  const tr = useTr()
  // The same store, kept by signed-in account, that StackBody sets to true when a pile is
  // expanded. Setting the batch to false here undoes that.
  const stacks = openStacksOf(useIm().messaging.signIn.me)
  // Selects a boolean for this batch alone rather than the whole set, since the button needs to
  // know nothing of other piles.
  const isOpen = useStore(stacks, ({ open }) => open.has(batch))
  return (
    isOpen && (
      <div>
        <Chip onClick={() => stacks.set(batch, false)}>{tr('收起')}</Chip>
      </div>
    )
  )
}

export function VideoMessage({ content: { file }, message }: BodyProps<'video'>) {
  const { ctl } = useIm()
  // One opening is shared by the whole visit, so its file id is compared with this one: otherwise
  // every video would show as loading while one is opened.
  const opening = videoOpeningOf(useVisit())
  const resend = useResend(message)
  const isLoading = useStore(opening, ({ fileId }) => fileId === file.fileId)
  const thumb = file.video?.thumb
  return (
    <div className={styles.veiled}>
      <VideoBubble
        name={file.name}
        size={file.size}
        video={file.video}
        poster={thumb ? chatPicture(ctl, thumb, 'poster.jpg') : undefined}
        makePoster={message.local ? undefined : chatVideoPoster(ctl, file.fileId, true)}
        loading={isLoading}
        onOpen={resend ?? (() => void opening.open(message, file))}
      />
      <Upload message={message} file={file} isLine />
    </div>
  )
}

/**
 * The file card serves twice: it replaces the player for local messages and for names that can't
 * be played, and it is the player's fallback otherwise.
 */
export function AudioMessage(props: BodyProps<'audio'>) {
  const { ctl } = useIm()
  const { content, message, mine } = props
  const { file } = content
  const card = <FileMessage {...props} content={{ ...content, kind: 'file' }} />
  if (message.local || !canPlayAudioName(file.name)) return card
  return (
    <AudioFileBubble
      ctl={ctl}
      fileId={file.fileId}
      name={file.name}
      size={file.size}
      mine={mine}
      fallback={card}
    />
  )
}

export function FileMessage({ content: { file }, message }: BodyProps<'file'>) {
  const { messaging } = useIm()
  const visit = useVisit()
  // The state covers both directions, so an upload and a download run through the same card.
  const { pct, state } = useFileState(message, file)
  // When set, it takes the place of opening on the card. That is what lets a tap act on a local
  // message at all, since open returns at once for those.
  const resend = useResend(message)
  const isInRecord = useContext(RecordContext) !== undefined
  const { fileId, name, size } = file
  const { transfers } = messaging.sending
  const runs = state === 'downloading' || state === 'uploading'
  // To an AI all parts of a message go together: they are stopped above the field.
  const canCancel = runs && !(message.local && isPrivateAiChat(visit.conv))
  // Does nothing while a transfer runs or the message is local. After that, files that can be
  // previewed here open in a layer, and the rest go through the message's file handling, which is
  // told whether the system has to show them.
  const open = () => {
    if (runs || message.local) return
    if (canPreviewHostFile(name, size)) visit.layers.show({ kind: 'preview', file, message })
    else void messaging.files.openMessageFile(message, { preview: needsSystemPreview(name, size) })
  }
  // For a local message the whole message is discarded, not just its upload. For one that has
  // arrived only the transfer of this file is stopped and the message stays. So in a private AI
  // chat a download can still be cancelled, while a local message offers no cancel.
  const cancel = () => {
    if (message.local) void messaging.sending.discardLocalMessage(visit.conv, message)
    else transfers.cancel(fileId)
  }
  return (
    <FileCard
      name={name}
      size={size}
      state={state}
      pct={pct}
      separateStatus={!isInRecord}
      onOpen={resend ?? open}
      onCancel={canCancel ? cancel : undefined}
    />
  )
}

interface UploadProps {
  file: ImFileBody
  message: ImMessage
  /**
   * Set for videos only; it is handed to the ring as isOnMark.
   */
  isLine?: boolean
}

/** Lies over what is still on its way to the relay. */
function Upload({ file, isLine, message }: UploadProps) {
  const { transfers } = useIm().messaging.sending
  // May be undefined before the transfer is registered or after it has left the store. The ring is
  // then drawn without a percentage or phase.
  const transfer = useStore(transfers, ({ running }) => running.get(file.fileId))
  // Both conditions are needed. Once the file id is no longer a local one the ring goes, even if
  // the message itself is still being sent; a failed message shows none either.
  const isUnderWay = message.local === 'sending' && isLocalFileId(file.fileId)
  return isUnderWay && <UploadProgressRing pct={transfer?.pct} phase={transfer?.phase} isOnMark={isLine} />
}
