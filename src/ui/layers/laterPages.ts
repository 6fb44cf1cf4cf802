import { createContext, useContext, useState } from 'react'
import { PaneActiveContext } from './back.ts'

let openings = 0
/** Tells which of two pages was opened later, wherever they are. */
export const nextOpening = () => ++openings

/** When the latest page was opened over the caller, or beside it; 0 while there is none. */
export const LaterPageContext = createContext(0)

/**
 * For what lies over a screen, whether it is in sight. A page that was opened later, such as the chat of a notification,
 * may stand beside that screen in a wide window: until it is left it isn't covered.
 */
export function useInSight() {
  const latest = useContext(LaterPageContext)
  const [atOpening] = useState(latest)
  return useContext(PaneActiveContext) && latest <= atOpening
}
