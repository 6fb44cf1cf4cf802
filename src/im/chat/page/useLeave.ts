import { useContext, useEffect } from 'react'
import { dispatchBack, PaneActiveContext, useBackHandlerWhen } from '#ui/layers/back.ts'

/** Lets Back and Escape leave what lies over the chat. */
export function useLeave(isOpen: boolean, leave: () => void) {
  const isShown = useContext(PaneActiveContext) && isOpen
  useBackHandlerWhen(isOpen, () => {
    leave()
    return true
  })
  useEffect(() => {
    if (!isShown) return
    const pressed = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
      if (dispatchBack()) event.preventDefault()
    }
    document.addEventListener('keydown', pressed)
    return () => document.removeEventListener('keydown', pressed)
  }, [isShown])
}
