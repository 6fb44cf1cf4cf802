import { type RefObject, useEffect, useEffectEvent } from 'react'
import type { ComposerField } from './composerText.ts'

/** Whether an editable element is about to begin a new line. */
export const isLineBreak = ({ inputType, data }: InputEvent) =>
  inputType === 'insertLineBreak' || inputType === 'insertParagraph' || data === '\n'

/**
 * Some keyboards don't say that Enter was pressed and only put a line break in. `onBreak` answers whether it took that
 * as an Enter, and then there is none. The field may be away while its user talks.
 */
export function useLineBreak(
  field: RefObject<ComposerField | null>,
  isThere: boolean,
  onBreak: () => boolean,
) {
  const isTaken = useEffectEvent(onBreak)
  useEffect(() => {
    const element = field.current
    if (!element) return
    const ended = new AbortController()
    const { signal } = ended
    let withShift = false
    element.addEventListener(
      'keydown',
      ({ shiftKey }) => {
        withShift = shiftKey
      },
      { signal },
    )
    element.addEventListener(
      'beforeinput',
      (event) => {
        if (isLineBreak(event) && !event.isComposing && !withShift && isTaken()) event.preventDefault()
      },
      { signal },
    )
    return () => ended.abort()
  }, [field, isThere])
}
