import { MessageImageDeck } from '#agent/render/media/MessageImageDeck.tsx'
import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import { ImageCount } from '../ImageCount.tsx'
import { OwnBubble } from './OwnBubble.tsx'
import { UserMessageText } from './UserMessageText.tsx'
import { VoiceAttachment } from './VoiceAttachment.tsx'

interface Props {
  id: string
  text: string
  images?: readonly ImagePart[]
  /** Pictures of which nothing but their number is known. */
  imageCount?: number
  audio?: AudioPart
}

/** A message of the user that isn't in the transcript yet. */
export const UserMessageBubbles = ({ id, text, images = [], imageCount = 0, audio }: Props) => (
  <>
    <MessageImageDeck images={images} mine />
    {!images.length && imageCount > 0 && (
      <OwnBubble>
        <ImageCount count={imageCount} />
      </OwnBubble>
    )}
    {audio && (
      <OwnBubble>
        <VoiceAttachment audio={audio} />
      </OwnBubble>
    )}
    <UserMessageText id={id} text={text} hasAudio={audio !== undefined} />
  </>
)
