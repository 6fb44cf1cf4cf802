import { useState, useSyncExternalStore } from 'react'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'

const isKeyboardOpen = () => getKeyboardState().open

/**
 * While somebody searches, the keyboard leaves a sheet little room: the note gives way to what is found, until the
 * keyboard closes. It waits for that, so that nothing moves under a finger.
 */
export function useSearchRoom() {
  const isOpen = useSyncExternalStore(subscribeKeyboardState, isKeyboardOpen)
  const [isSearching, setIsSearching] = useState(false)
  return {
    isNoteShown: !(isOpen && isSearching),
    onNoteFocus: () => setIsSearching(false),
    /** For an element around the search field: brings it to the top, with the results below it. */
    onSearchFocus: ({ currentTarget }: { currentTarget: Element }) => {
      setIsSearching(true)
      currentTarget.scrollIntoView({ block: 'start' })
    },
  }
}
