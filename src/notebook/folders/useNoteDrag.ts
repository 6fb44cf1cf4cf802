import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const noteType = 'text/x-nb-note-id'

/** The folder that something dragged would fall into; '' is the bare ground, which belongs to none. */
function folderAt({ target }: DragEvent) {
  const element = target as Element
  const row = element.closest('[data-row]')
  return row ? element.closest<HTMLElement>('[data-folder]')?.dataset.folder : ''
}

/** Has notes dragged from the tree into its folders, and out of them. The answer is the folder under the mouse. */
export function useNoteDrag(
  tree: RefObject<HTMLElement | null>,
  onMove: (noteId: string, folder: string) => void,
) {
  const [target, setTarget] = useState<string>()
  const moved = useEffectEvent(onMove)
  useEffect(() => {
    const element = tree.current!
    const ended = new AbortController()
    const { signal } = ended
    let dragged = ''
    /** Not a file, say, although the last note's row may have gone without a word of its end. */
    const isNote = ({ dataTransfer }: DragEvent) => {
      const types = dataTransfer?.types ?? []
      return types.includes(noteType) || (types.length === 0 && dragged !== '')
    }

    const start = (event: DragEvent) => {
      const id = (event.target as Element).closest<HTMLElement>('[data-note]')?.dataset.note
      if (!id || !event.dataTransfer) return
      dragged = id
      event.dataTransfer.setData(noteType, id)
      event.dataTransfer.effectAllowed = 'move'
    }
    const over = (event: DragEvent) => {
      if (!isNote(event)) return
      const folder = folderAt(event)
      setTarget(folder)
      if (folder !== undefined) event.preventDefault()
    }
    const leave = ({ relatedTarget }: DragEvent) => {
      if (!element.contains(relatedTarget as Node | null)) setTarget(undefined)
    }
    const end = () => {
      dragged = ''
      setTarget(undefined)
    }
    const drop = (event: DragEvent) => {
      const id = isNote(event) && (event.dataTransfer?.getData(noteType) || dragged)
      const folder = folderAt(event)
      end()
      if (!id || folder === undefined) return
      event.preventDefault()
      moved(id, folder)
    }
    element.addEventListener('dragstart', start, { signal })
    element.addEventListener('dragover', over, { signal })
    element.addEventListener('dragleave', leave, { signal })
    element.addEventListener('dragend', end, { signal })
    element.addEventListener('drop', drop, { signal })
    return () => ended.abort()
  }, [tree])
  return target
}
