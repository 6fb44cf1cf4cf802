/*
 * Shows one picture of a question in up to three steps: the thumb, the original from the file
 * client, and the bare name. A step is left when its picture is missing or fails to load. The name
 * also stands in while the original is on its way.
 */
import { useEffect, useState } from 'react'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import type { FileClient } from '../files/FileClient.ts'
import styles from './Conversation.module.css'
import type { AssistantImageRef } from './messages.ts'

/** A picture that went with a question: as it was picked while that is held, then as the relay has it. */
export function AssistantMessageImage({ image, files }: { image: AssistantImageRef; files: FileClient }) {
  const { fileId, name, thumb } = image
  // Without a thumb this starts as true, so the original is fetched at once.
  const [isThumbGone, setIsThumbGone] = useState(thumb === undefined)
  const [original, setOriginal] = useState<string>()
  const viewing = useOver<string>()
  useEffect(() => {
    if (!isThumbGone) return
    // Turned off on unmount or when the file changes, so a late answer can't set the picture of an
    // earlier one.
    let isWanted = true
    const show = (url: string | undefined) => isWanted && setOriginal(url)
    // A failed fetch counts as no picture, which leaves the name; it isn't tried again until a
    // dependency changes.
    files.original(fileId).then(show, () => show(undefined))
    return () => {
      isWanted = false
    }
  }, [files, fileId, isThumbGone])
  const src = isThumbGone ? original : thumb
  if (!src)
    return (
      <span className={styles.imageName} title={name}>
        <Icon name="image" size={16} full />
        <span>{name}</span>
      </span>
    )
  return (
    <>
      <button
        type="button"
        className={styles.image}
        aria-label={name}
        title={name}
        onClick={() => viewing.open(src)}
      >
        <GivenPicture
          src={src}
          alt=""
          onError={() => (isThumbGone ? setOriginal(undefined) : setIsThumbGone(true))}
        />
      </button>
      <Opened over={viewing}>
        {(shown, close) => <ImageViewerPortal src={shown} mediaType="image/jpeg" onClose={close} />}
      </Opened>
    </>
  )
}
