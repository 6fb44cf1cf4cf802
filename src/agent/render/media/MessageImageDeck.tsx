/*
 * Sorts out which pictures of a message can be loaded and picks the layout by how many remain:
 * nothing, a single picture, a pile or a column. The pile opens the viewer, while in the column
 * each picture opens its own.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ImageStack } from '#media/deck/ImageStack.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { ChatImage } from './ChatImage.tsx'
import { DeckImageViewer } from './DeckImageViewer.tsx'
import styles from './MessageImageDeck.module.css'
import { type MessagePicture, pictureName, usePictureLoader } from './pictures.ts'

interface Props {
  images: readonly MessagePicture[]
  /** Whether they are the user's own. */
  mine?: boolean
}

/** The pictures of a message: one by itself, several as a pile that can be leafed through or laid out. */
export function MessageImageDeck({ images, mine = false }: Props) {
  const tr = useTr()
  const loaderOf = usePictureLoader()
  const [isLaidOut, setIsLaidOut] = useState(false)
  const viewing = useOver<number>()
  // Drops pictures without a loader, so positions from here on count within items. Of A, B and C
  // with B dropped, 1 means C, and the viewer below is given the same shortened list.
  const items = images.flatMap((image, index) => {
    const picture = loaderOf(image, index)
    return picture ? [{ image, name: pictureName(image), picture }] : []
  })
  // Counts what is left and not what was sent: three pictures of which one can be loaded show as
  // one.
  if (items.length < 2) return items[0] && <ChatImage img={items[0].image} />
  if (isLaidOut) {
    return (
      <div className={styles.column} data-mine={mine || undefined}>
        {items.map(({ image, picture }) => (
          <ChatImage key={picture.key} img={image} />
        ))}
        <Chip onClick={() => setIsLaidOut(false)}>{tr('收起')}</Chip>
      </div>
    )
  }
  return (
    <>
      <ImageStack items={items} mine={mine} onOpen={viewing.open} onExpand={() => setIsLaidOut(true)} />
      <Opened over={viewing}>
        {(start, close) => (
          <DeckImageViewer images={items.map(({ image }) => image)} start={start} onClose={close} />
        )}
      </Opened>
    </>
  )
}
