import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import { ChatImage } from '../ChatImage.tsx'
import { AudioNote } from './AudioNote.tsx'
import { ImageCount } from './ImageCount.tsx'
import { OwnBubble } from './OwnBubble.tsx'
import { UserText } from './UserText.tsx'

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
    {images.map((image, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pictures of a message stay as they are
      <ChatImage key={index} img={image} />
    ))}
    {!images.length && imageCount > 0 && (
      <OwnBubble>
        <ImageCount count={imageCount} />
      </OwnBubble>
    )}
    {audio && <AudioNote audio={audio} />}
    <UserText id={id} text={text} hasAudio={audio !== undefined} />
  </>
)
