import type { MouseEvent } from 'react'

/** For what is pressed while keys go to the computer: the phone's keyboard goes down with the focus. */
export const keepFocus = (event: MouseEvent) => event.preventDefault()
