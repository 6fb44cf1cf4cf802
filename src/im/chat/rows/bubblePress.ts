import type { MouseEvent, PointerEvent } from 'react'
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

function showActions(visit: ChatVisit, message: ImMessage, body: HTMLElement | null, point: Point) {
  const range = body && wordUnder(body, point)
  const words = range && wordSelectionSource(body, range, message.seq, visit.composer.key ?? '')
  visit.layers.show({ kind: 'actions', message, ...(words && { words }) })
}

const fields = 'input, textarea, select, [contenteditable]'

/** A long press and the right mouse button open what can be done with a message. */
export function bubblePress(visit: ChatVisit, message: ImMessage) {
  const isFree = () => isSelectable(message) && visit.selection.snapshot().seqs === undefined
  return {
    /** The answer ends the press without a word. */
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { clientX, clientY, pointerType, target } = event
      const on = target instanceof Element ? target : undefined
      if (!isFree() || event.button !== 0 || on?.closest(fields)) return undefined
      const body = quoteBodyOf(target)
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
          showActions(visit, message, body, { clientX, clientY, target })
        },
        onEnd() {
          if (body && !isLong) delete body.dataset.imTouchMenu
        },
      })
    },
    onContextMenu(event: MouseEvent<HTMLElement>) {
      event.preventDefault()
      const { currentTarget, nativeEvent, target } = event
      const isTouch = 'pointerType' in nativeEvent && nativeEvent.pointerType === 'touch'
      if (isTouch || event.button !== 2 || !isFree()) return
      const body = quoteBodyOf(target) ?? currentTarget.querySelector<HTMLElement>('[data-quote-body]')
      if (body?.contains(target as Node) && (target as Element).closest('button')) return
      if (body) delete body.dataset.imTouchMenu
      showActions(visit, message, body, event)
    },
  }
}
