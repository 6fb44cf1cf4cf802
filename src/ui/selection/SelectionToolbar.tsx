/*
 * Shows buttons for the selection in a thread and carries out the pressed one. The outer component
 * waits until the pane is active and the thread's element is known, then mounts the inner one,
 * which creates a SelectionWatch and draws from the place and selection it publishes. The buttons,
 * Escape and the back handler all go through that watch to end the selection.
 */
import { type RefObject, useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import { isComposingKey } from '../composingKey.ts'
import { PaneActiveContext, useBackHandlerWhen } from '../layers/back.ts'
import { useStore } from '../useStore.ts'
import { copySelectedText } from './copySelectedText.ts'
import { isResultText, quoteProblem } from './limits.ts'
import { OverThread } from './OverThread.tsx'
import { type SelectionAction, SelectionBar } from './SelectionBar.tsx'
import { SelectionWatch } from './SelectionWatch.ts'

interface Props {
  /** The scrolling list of messages. */
  thread: RefObject<HTMLElement | null>
  /**
   * Called only while the body and text shown are still what is selected.
   */
  onQuote: (body: HTMLElement, text: string) => void
  /** Where a text can become a result of the group. */
  onAddResult?: (body: HTMLElement, text: string) => void
  /** The most of a quote, in code points; without it the quote is one for an assistant. */
  limit?: number
}

/** Buttons beside whatever text the user selects in a thread. */
export function SelectionToolbar(props: Props) {
  const { thread, onAddResult } = props
  const active = useContext(PaneActiveContext)
  const hasResults = onAddResult !== undefined
  const [element, setElement] = useState<HTMLElement | null>(null)
  // The ref is filled after the first drawing, so the element goes into state to cause a second
  // one.
  useEffect(() => setElement(thread.current), [thread])
  // The watch takes `hasResults` once, when it is created, and measures the width of the bar by
  // it. The key mounts a new toolbar, and so a new watch, when that changes.
  return active && element && <Toolbar key={String(hasResults)} {...props} element={element} />
}

function Toolbar({ element, limit, onAddResult, onQuote }: Props & { element: HTMLElement }) {
  const bar = useRef<HTMLDivElement>(null)
  const hasResults = onAddResult !== undefined
  // The bar comes and goes with the selection, so the watch gets a function that looks it up each
  // time.
  const [watch] = useState(() => new SelectionWatch(element, hasResults, () => bar.current))
  const { place, selected } = useStore(watch)

  useBackHandlerWhen(selected !== undefined, () => {
    // The selection may have gone since the last drawing; then nothing is cleared and the answer
    // is false.
    if (!watch.current()) return false
    watch.clear()
    return true
  })
  const pressed = useEffectEvent((event: KeyboardEvent) => {
    if (isComposingKey(event)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      watch.clear()
    }
    // Shift+F10 is a usual key for the context menu; here it moves the focus to the first button
    // instead.
    if (event.key !== 'F10' || !event.shiftKey) return
    event.preventDefault()
    bar.current?.querySelector('button')?.focus({ preventScroll: true })
  })
  const isShown = selected !== undefined
  useEffect(() => {
    if (!isShown) return
    const listener = (event: KeyboardEvent) => pressed(event)
    // Capturing lets this run before handlers on elements deeper in the page.
    document.addEventListener('keydown', listener, { capture: true })
    return () => document.removeEventListener('keydown', listener, { capture: true })
  }, [isShown])

  // A redrawn list may have dropped the message, although the watch still holds its body.
  if (!selected || !place || !element.contains(selected.body)) return null
  const { body, text } = selected
  const problem = quoteProblem(text, limit)
  const act = (action: SelectionAction) => {
    const now = watch.current()
    // The live selection can differ from the one drawn, as the watch measures from time to time.
    // Then the action isn't run and the bar only hides, which leaves the new selection standing.
    if (now?.body !== body || now.text !== text) return watch.hide()
    if (action === 'result') onAddResult?.(body, text)
    if (action === 'quote') onQuote(body, text)
    if (action === 'copy') void copySelectedText(text)
    watch.clear()
  }
  return (
    <OverThread thread={element}>
      <SelectionBar
        ref={bar}
        place={place}
        text={text}
        problem={problem}
        takesResult={hasResults ? isResultText(text) : undefined}
        onAction={act}
      />
    </OverThread>
  )
}
