import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { quoteLimitIm } from '#ui/selection/limits.ts'
import { SelectionToolbar } from '#ui/selection/SelectionToolbar.tsx'
import { WordSelectionOverlay } from '#ui/selection/WordSelectionOverlay.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import { isSelectable } from './isSelectable.ts'

/** Quotes a part of the message that stands around it. */
function quoteWords(visit: ChatVisit, body: HTMLElement, text: string) {
  const seq = Number(body.closest<HTMLElement>('[data-seq]')?.dataset.seq)
  const message = visit.thread.find(seq)
  if (!message || !isSelectable(message) || hasExpiredMedia(message)) return
  visit.composer.quote({ seq, sender: message.sender, excerpt: text, selectedText: text })
  visit.field.current?.focus({ preventScroll: true })
}

/** The buttons beside whatever text is selected in the thread. */
export function SelectedText() {
  const visit = useVisit()
  const isFree = useStore(
    visit.layers,
    ({ open }) => !open.some(({ kind }) => kind === 'actions' || kind === 'words'),
  )
  const isSelecting = useStore(visit.selection, ({ seqs }) => seqs !== undefined)
  return (
    isFree &&
    !isSelecting && (
      <SelectionToolbar
        thread={visit.scroller}
        limit={quoteLimitIm}
        onQuote={(body, text) => quoteWords(visit, body, text)}
      />
    )
  )
}

/** A word that was held, with ends to move. */
export function SelectedWords({ layer: { source }, onClose }: LayerProps<'words'>) {
  const visit = useVisit()
  return (
    <WordSelectionOverlay
      source={source}
      thread={visit.scroller}
      onQuote={(body, text) => quoteWords(visit, body, text)}
      onClose={onClose}
    />
  )
}
