/*
 * Offers quoting, and in groups adding to the results, for text picked out of a message, by an
 * ordinary selection or by holding a word. Both components pass on the same two callbacks, which
 * receive the message's element and the text. The element leads to the seq. For a quote, the
 * message is then looked up in the thread before anything reaches the composer.
 */
import { writeOn } from '#composer/composerText.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { quoteLimitIm } from '#ui/selection/limits.ts'
import { SelectionToolbar } from '#ui/selection/SelectionToolbar.tsx'
import { WordSelectionOverlay } from '#ui/selection/WordSelectionOverlay.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { addResult } from './addResult.ts'
import { isSelectable } from './isSelectable.ts'

/**
 * NaN where no data-seq stands around the element, since Number(undefined) is NaN; the seq > 0
 * test below turns that away.
 */
const seqOf = (body: HTMLElement) => Number(body.closest<HTMLElement>('[data-seq]')?.dataset.seq)

/** Quotes a part of the message that stands around it. */
function quoteSelectedText(visit: ChatVisit, body: HTMLElement, text: string) {
  const seq = seqOf(body)
  const message = visit.thread.find(seq)
  // Tested when the quote is asked for, so a message that was revoked or whose media expired while
  // its text was selected leaves the draft as it was.
  if (!message || !isSelectable(message) || hasExpiredMedia(message)) return
  visit.composer.setQuoteDraft({ seq, sender: message.sender, excerpt: text, selectedText: text })
  writeOn(visit.field.current)
}

/** Groups have results that a selected text can join. */
function useAddText() {
  const { ctl } = useIm()
  const conv = useConv()
  // Both hooks have run by here, so leaving early keeps their order the same for every chat.
  if (!isGroupChat(conv)) return undefined
  return (body: HTMLElement, text: string) => {
    const seq = seqOf(body)
    if (seq > 0) addResult(ctl, conv, { op: 'create', sourceSeq: seq, selectedText: text })
  }
}

/** The buttons beside whatever text is selected in the thread. */
export function SelectedText() {
  const visit = useVisit()
  const isFree = useStore(
    visit.layers,
    ({ open }) => !open.some(({ what: { kind } }) => kind === 'actions' || kind === 'words'),
  )
  const addText = useAddText()
  const isSelecting = useStore(visit.selection, ({ seqs }) => seqs !== undefined)
  return (
    isFree &&
    !isSelecting && (
      <SelectionToolbar
        thread={visit.scroller}
        limit={quoteLimitIm}
        onQuote={(body, text) => quoteSelectedText(visit, body, text)}
        onAddResult={addText}
      />
    )
  )
}

/** A word that was held, with ends to move. */
export function SelectedWords({ layer: { source }, onClose }: LayerProps<'words'>) {
  const visit = useVisit()
  const addText = useAddText()
  return (
    <WordSelectionOverlay
      source={source}
      thread={visit.scroller}
      onQuote={(body, text) => quoteSelectedText(visit, body, text)}
      onAddResult={addText}
      onClose={onClose}
    />
  )
}
