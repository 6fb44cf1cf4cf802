import { useContext } from 'react'
import { isEditableElement } from '../editable.ts'
import { openLayers } from './openLayers.ts'
import { PaneSightContext } from './paneSight.ts'

let wishes = 0

/**
 * For what a tap opens after a wait, such as a video: called at the tap, the answer tells whether it may still open.
 * Not once the user has wished for something else, opened another thing, gone elsewhere or begun to type.
 */
export function useStillWanted() {
  const sight = useContext(PaneSightContext)
  return () => {
    const wish = ++wishes
    const topLayer = () => openLayers.snapshot().layers.at(-1)
    // The menu in which it was chosen is about to close.
    const top = openLayers.snapshot().layers.findLast(({ kind }) => kind !== 'menu')
    const focused = document.activeElement
    const isTyping = () => document.activeElement !== focused && isEditableElement(document.activeElement)
    return () => wish === wishes && sight.snapshot().isShown && topLayer() === top && !isTyping()
  }
}
