import { quoteLine } from '#agent/render/message/quoteLine.ts'
import { QuotedInDraft } from '#composer/quotes/QuotedInDraft.tsx'
import { useTr } from '#i18n/locale.ts'
import type { Quote } from '#shared/transcript/quotes.ts'

/** What the message that is being written refers to. */
export function QuotePreview({ quote, onRemove }: { quote: Quote; onRemove: () => void }) {
  const tr = useTr()
  return <QuotedInDraft onRemove={onRemove}>{quoteLine(quote, tr)}</QuotedInDraft>
}
