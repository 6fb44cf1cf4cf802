import { useEffect, useState } from 'react'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import type { FileClient } from '../files/FileClient.ts'
import styles from './Conversation.module.css'
import type { AssistantImageRef } from './messages.ts'

/** A picture that went with a question: as it was picked while that is held, then as the relay has it. */
export function AssistantMessageImage({ image, files }: { image: AssistantImageRef; files: FileClient }) {
  const { fileId, name, thumb } = image
  const [isThumbGone, setIsThumbGone] = useState(thumb === undefined)
  const [original, setOriginal] = useState<string>()
  const [isOpen, setIsOpen] = useState(false)
  useEffect(() => {
    if (!isThumbGone) return
    let isWanted = true
    const show = (url: string | undefined) => isWanted && setOriginal(url)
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
        onClick={() => setIsOpen(true)}
      >
        <img src={src} alt="" onError={() => (isThumbGone ? setOriginal(undefined) : setIsThumbGone(true))} />
      </button>
      {isOpen && <ImageViewerPortal src={src} mediaType="image/jpeg" onClose={() => setIsOpen(false)} />}
    </>
  )
}
