import { Fragment, type ReactNode, useState } from 'react'
import { Store } from '#shared/Store.ts'
import { useStore } from '../useStore.ts'

declare const own: unique symbol

/** Closes the very thing that it was handed to, and nothing once that is gone, whatever is open by then. */
export type Close = (() => void) & { readonly [own]: true }

/** The one way to make a `Close`, for the kit and for tests; screens get theirs with what they open. */
export const closeWith = <Closing extends () => void>(close: Closing) => close as Closing & Close

interface Opening<What> {
  what: What
  number: number
  close: Close
}

let openings = 0

/** What lies over a screen, such as a sheet: one thing at a time. `Opened` draws it. */
export class Over<What = true> extends Store<{ now: Opening<What> | undefined }> {
  constructor() {
    super({ now: undefined })
  }

  open = (what: What) => {
    const number = ++openings
    const close = closeWith(() => {
      if (this.snapshot().now?.number === number) this.clear()
    })
    this.change({ now: { what, number, close } })
  }

  /** Closes whatever is open, for its subject is gone. */
  clear = () => this.change({ now: undefined })
}

/** Something that the caller can lay over itself. */
export const useOver = <What = true>() => useState(() => new Over<What>())[0]

interface Props<What> {
  over: Over<What>
  children: (what: What, close: Close) => ReactNode
}

/** Draws what lies over a screen. Each opening begins afresh. */
export function Opened<What>({ over, children }: Props<What>) {
  const { now } = useStore(over)
  return now && <Fragment key={now.number}>{children(now.what, now.close)}</Fragment>
}
