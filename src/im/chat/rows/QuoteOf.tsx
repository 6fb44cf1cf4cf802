import { QuotePreview } from '#composer/quotes/QuotePreview.tsx'
import type { ImQuote } from '#shared/im/quotes.ts'
import { useIm } from '../../Im.ts'
import { useWriterName } from './useWriterName.ts'

/** What a message answers, with its writer as the open chat calls them. */
export function QuoteOf({ quote, isWithdrawn }: { quote: ImQuote; isWithdrawn?: boolean }) {
  const { ctl } = useIm()
  const name = useWriterName(quote)
  return <QuotePreview ctl={ctl} quote={quote} isWithdrawn={isWithdrawn} nameOf={() => name} />
}
