import type { KeyboardEvent, MouseEvent, PointerEvent } from 'react'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { armBubblePress } from '#ui/gestures/bubblePress.ts'
import { findMessageLinkAt } from '#ui/selection/messageLinks.ts'
import { quoteBodyOf, rangeOfAllText } from '#ui/selection/quotable.ts'
import { wordSelectionSource } from '#ui/selection/WordSelection.ts'
import { nearestWordRange, wordRangeAt } from '#ui/selection/wordRanges.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { isSelectable } from '../message/isSelectable.ts'

interface Point {
  clientX: number
  clientY: number
  target: EventTarget | null
}

/** The words of a message can be quoted. */
export const isQuotable = (message: ImMessage) =>
  isSelectable(message) && (message.type === 'text' || message.type === 'code') && !hasExpiredMedia(message)

function wordUnder(body: HTMLElement, { clientX, clientY, target }: Point) {
  const link = target instanceof Node && findMessageLinkAt(body, target)
  return (
    (link && rangeOfAllText(link)) ||
    wordRangeAt(body, clientX, clientY) ||
    nearestWordRange(body, clientX, clientY)
  )
}

function wordsUnder(visit: ChatVisit, { seq }: ImMessage, body: HTMLElement | null, point: Point) {
  const range = body && wordUnder(body, point)
  return (range && wordSelectionSource(body, range, seq, visit.composer.draftScopeKey ?? '')) || undefined
}

/** The address of the web link that was held. */
function linkUnder(target: EventTarget | null) {
  const link = target instanceof Element && target.closest<HTMLAnchorElement>('a[href]')
  return link && /^https?:$/.test(link.protocol) ? link.href : undefined
}

const fields = 'input, textarea, select, [contenteditable]'
const steps: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/** Goes to a message further up or down. */
function moveFocus(bubble: HTMLElement, scroller: HTMLElement | null, step: number) {
  const bubbles = [...(scroller?.querySelectorAll<HTMLElement>('[data-bubble]') ?? [])]
  bubbles[bubbles.indexOf(bubble) + step]?.focus()
}

const isFree = (visit: ChatVisit, message: ImMessage) =>
  isSelectable(message) && visit.selection.snapshot().seqs === undefined

/** Begins a press that opens what can be done with a message once it is long. The answer ends it without a word. */
function armMessageLongPress(visit: ChatVisit, message: ImMessage, event: PointerEvent<HTMLElement>) {
  const { clientX, clientY, pointerType, target } = event
  const on = target instanceof Element ? target : undefined
  if (!isFree(visit, message) || event.button !== 0 || on?.closest(fields)) return undefined
  const body = quoteBodyOf(target)
  if (body) delete body.dataset.imTouchMenu
  // The mouse selects text there.
  if (body && (pointerType === 'mouse' || on?.closest('button'))) return undefined
  if (body) {
    body.dataset.imTouchMenu = ''
    window.getSelection()?.removeAllRanges()
  }
  let isLong = false
  return armBubblePress(event.currentTarget, event.nativeEvent, {
    onLong() {
      isLong = true
      const words = wordsUnder(visit, message, body, { clientX, clientY, target })
      visit.layers.show({ kind: 'actions', message, words, link: linkUnder(target) })
    },
    onEnd() {
      if (body && !isLong) delete body.dataset.imTouchMenu
    },
  })
}

/** Whether a click is meant for the message itself: for no control in it, and not the end of selecting its words. */
const isOnMessage = ({ target }: MouseEvent) =>
  !(target as Element).closest('a, button') && window.getSelection()?.isCollapsed !== false

/**
 * A long press, the right mouse button and the keys open what can be done with a message. With the arrow keys one goes
 * from message to message. One that has failed has nothing but to be sent again.
 */
export function bubblePress(visit: ChatVisit, message: ImMessage, resend?: () => void) {
  const showBeside = (bubble: HTMLElement) => {
    const { bottom: y, left: x } = bubble.getBoundingClientRect()
    visit.layers.show({ kind: 'actions', message, beside: { x, y } })
  }
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => armMessageLongPress(visit, message, event),
    onClick(event: MouseEvent<HTMLElement>) {
      if (isOnMessage(event)) resend?.()
    },
    onContextMenu(event: MouseEvent<HTMLElement>) {
      event.preventDefault()
      const { currentTarget, nativeEvent, target } = event
      const isTouch = 'pointerType' in nativeEvent && nativeEvent.pointerType === 'touch'
      if (isTouch || !isFree(visit, message)) return
      if (event.button !== 2) return showBeside(currentTarget)
      const body = quoteBodyOf(target) ?? currentTarget.querySelector<HTMLElement>('[data-quote-body]')
      if (body?.contains(target as Node) && (target as Element).closest('button')) return
      if (body) delete body.dataset.imTouchMenu
      const words = wordsUnder(visit, message, body, event)
      const { clientX: x, clientY: y } = event
      const link = linkUnder(target)
      visit.layers.show({ kind: 'actions', message, words, link, beside: { x, y } })
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { currentTarget, key, target } = event
      const step = steps[key]
      if (target !== currentTarget || (!step && key !== 'Enter')) return
      event.preventDefault()
      if (step) moveFocus(currentTarget, visit.scroller.current, step)
      else if (resend) resend()
      else if (isFree(visit, message)) showBeside(currentTarget)
    },
  }
}
