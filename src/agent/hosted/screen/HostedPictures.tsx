/*
 * Sorts the pictures of a message into two groups and draws them differently. Embedded ones and
 * those at the relay's own address go into one deck; the rest follow one by one as ReplyPicture.
 * Own pictures thus come first, whatever the order in the message was.
 */
import { useContext } from 'react'
import { ChatCtlContext } from '#agent/render/contexts.ts'
import { MessageImageDeck } from '#agent/render/media/MessageImageDeck.tsx'
import type { MessagePicture } from '#agent/render/media/pictures.ts'
import { isOwnPicture } from '#markdown/RelayAddressContext.ts'
import { ReplyPicture } from '#markdown/ReplyPicture.tsx'
import { parseUrl } from '#shared/text/links.ts'
import type { TopChatImage } from '../records.ts'

interface Props {
  pictures: readonly TopChatImage[]
  mine?: boolean
}

/** The pictures of a message. One that lies with strangers is fetched only when somebody wants to see it. */
export function HostedPictures({ pictures, mine }: Props) {
  // Without a controller or its sign-in data the address is empty.
  const relay = useContext(ChatCtlContext)?.httpAuth()?.base ?? ''
  const own: MessagePicture[] = []
  const foreign: string[] = []
  for (const picture of pictures) {
    if ('dataBase64' in picture) own.push(picture)
    else if (isOwnPicture(parseUrl(picture.source), relay)) {
      // Only the address is known here, so the type is a fixed one and says nothing about the real
      // format.
      own.push({ mediaType: 'image/png', dataBase64: '', url: picture.source })
    } else foreign.push(picture.source)
  }
  return (
    <>
      {own.length > 0 && <MessageImageDeck images={own} mine={mine} />}
      {foreign.map((source) => (
        <div key={source}>
          <ReplyPicture url={source} alt="" />
        </div>
      ))}
    </>
  )
}
