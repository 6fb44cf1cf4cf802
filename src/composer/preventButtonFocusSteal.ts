import type { MouseEvent } from 'react'

/** `onMouseDown` of the buttons beside a composer: pressing them leaves the focus in the field and the keyboard up. */
export const preventButtonFocusSteal = (event: MouseEvent) => event.preventDefault()
