/*
 * Shows a batch of pictures as a pile and translates what happens on it back to single messages.
 * The pile knows its pictures only by index, so opening, long press and menu all go through the
 * same list to find the message. Expanding sets the batch open in the store that the fold button
 * in Files.tsx clears.
 */
import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { chatThumbnail } from '#media/cards/chatPictures.ts'
import type { Deck } from '#media/deck/Deck.ts'
import { ImageStack } from '#media/deck/ImageStack.tsx'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'
import { bubblePress } from '../bubblePress.ts'
import { openStacksOf } from '../OpenStacks.ts'
import styles from './bodies.module.css'

interface Props {
  stack: readonly ImMessage[]
  deck: Deck
  isOwn: boolean
}

/** Pictures that were sent together, as a small pile. */
export function StackBody({ deck, stack, isOwn }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const visit = useVisit()
  // Messages whose body can't be parsed drop out, so an index counts pictures, not the stack: if
  // the second of four fails, index 1 is the third message.
  const pictures = stack.flatMap((message) => {
    const file = parseFileBody(message.body, tr)
    return file ? { file, message } : []
  })
  const open = (index: number) => visit.openImageViewer(pictures[index]!.message)
  const pressOn = (index: number) => bubblePress(visit, pictures[index]!.message)
  // Kept in a ref because the press may outlast a render, and cancel must reach the function that
  // its own start returned.
  const endPress = useRef<() => void>(undefined)
  // Counts over the whole stack, including messages that dropped out of the pictures.
  const count = (state: ImMessage['local']) => stack.filter(({ local }) => local === state).length
  // Undefined if no picture is left or the first has no batch; expanding then does nothing.
  const batch = pictures[0]?.file.batch?.id
  return (
    <div className={styles.stack} data-own={isOwn}>
      <ImageStack
        deck={deck}
        items={pictures.map(({ file: { fileId, name } }) => ({
          picture: chatThumbnail(ctl, fileId, name),
          name,
        }))}
        mine={isOwn}
        sendingCount={count('sending')}
        failedCount={count('failed')}
        press={{
          // Overwritten on every start. A press that arms nothing returns undefined, which clears
          // the former one, so cancel can't end a press that is over.
          start: (index, event) => {
            endPress.current = pressOn(index).onPointerDown(event)
          },
          cancel: () => endPress.current?.(),
          menu: (index, event) => pressOn(index).onContextMenu(event),
        }}
        onOpen={open}
        onExpand={() => batch && openStacksOf(messaging.signIn.me).set(batch, true)}
      />
    </div>
  )
}
