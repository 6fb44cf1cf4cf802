import { type RefObject, useEffect, useEffectEvent } from 'react'

interface Options {
  /** Stands in the conversation that takes the files. */
  dock: RefObject<HTMLElement | null>
  /** Selects the conversation around it. */
  conversation: string
  /** Nothing can be added just now: then the browser doesn't open the files in place of the app either. */
  disabled: boolean
  onFiles: (files: File[]) => void
}

/** Files can be dropped anywhere on a conversation. */
export function useFileDrop({ dock, conversation, disabled, onFiles }: Options) {
  const take = useEffectEvent((event: DragEvent) => {
    const { dataTransfer } = event
    if (!dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    dataTransfer.dropEffect = disabled ? 'none' : 'copy'
    if (event.type === 'drop' && !disabled) onFiles([...dataTransfer.files])
  })
  useEffect(() => {
    const area = dock.current?.closest<HTMLElement>(conversation)
    const listener = (event: DragEvent) => take(event)
    area?.addEventListener('dragover', listener)
    area?.addEventListener('drop', listener)
    return () => {
      area?.removeEventListener('dragover', listener)
      area?.removeEventListener('drop', listener)
    }
  }, [dock, conversation])
}
