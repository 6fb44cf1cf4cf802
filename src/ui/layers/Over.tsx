import { Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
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

function begin<What>(what: What, end: (opening: Opening<What>) => void): Opening<What> {
  const opening = { what, number: ++openings, close: closeWith(() => end(opening)) }
  return opening
}

/** What lies over a screen, such as a sheet: one thing at a time. `Opened` draws it. */
export class Over<What = true> extends Store<{ now: Opening<What> | undefined }> {
  constructor(first?: What) {
    super({ now: undefined })
    if (first !== undefined) this.open(first)
  }

  open = (what: What) =>
    this.change({ now: begin(what, (opening) => opening === this.snapshot().now && this.clear()) })

  /** Closes whatever is open, for its subject is gone. */
  clear = () => this.change({ now: undefined })
}

/** What lies over a screen where one thing can lie over the other, the newest last. */
export class Overs<What> extends Store<{ open: readonly Opening<What>[] }> {
  constructor() {
    super({ open: [] })
  }

  open = (what: What) => this.change({ open: [...this.snapshot().open, begin(what, this.#end)] })

  /** Closes whatever else is open, for its subject is gone. */
  keep = (isKept: (what: What) => boolean) => this.#keep(({ what }) => isKept(what))

  #end = (opening: Opening<What>) => this.#keep((other) => other !== opening)

  #keep(isKept: (opening: Opening<What>) => boolean) {
    const { open } = this.snapshot()
    const kept = open.filter(isKept)
    if (kept.length < open.length) this.change({ open: kept })
  }
}

/** Something that the caller can lay over itself; `first` lies there from the beginning. */
export const useOver = <What = true>(first?: What) => useState(() => new Over<What>(first))[0]

/** The `Close` of a sheet that nobody has opened, since it comes by itself: `dismiss` puts it away. */
export function useDismissal(dismiss: () => void) {
  const isHere = useRef(false)
  useLayoutEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])
  return closeWith(() => {
    if (isHere.current) dismiss()
  })
}

interface Props<What> {
  over: Over<What>
  children: (what: What, close: Close) => ReactNode
}

/** Draws what lies over a screen. Each opening begins afresh. */
export function Opened<What>({ over, children }: Props<What>) {
  const { now } = useStore(over)
  return now && <Fragment key={now.number}>{children(now.what, now.close)}</Fragment>
}
