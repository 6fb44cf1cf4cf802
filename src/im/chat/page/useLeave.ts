import { useBackHandlerWhen, useEscapeAsBack } from '#ui/layers/back.ts'

/** Lets Back and Escape leave what lies over the thread of a chat. */
export function useLeave(isOpen: boolean, leave: () => void) {
  useBackHandlerWhen(isOpen, () => {
    leave()
    return true
  })
  useEscapeAsBack(isOpen)
}
