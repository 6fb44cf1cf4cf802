import type { FocusEvent } from 'react'

/** Whether somebody has gone on to something else. A phone that is put away takes the focus too, and gives it back. */
export const isFieldLeft = ({ currentTarget }: Pick<FocusEvent, 'currentTarget'>) =>
  document.activeElement !== currentTarget
