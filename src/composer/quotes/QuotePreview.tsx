import type { SignedIn } from '#files/relay/chatFiles.ts'
import { useTr } from '#i18n/locale.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { type MediaPreviewShape, mediaPreviewShape } from '#shared/media/mediaPreviewShape.ts'
import type { Translate } from '#shared/text/translate.ts'
import { QuoteLines } from './QuoteLines.tsx'
import { durationLabel, QuoteThumb } from './QuoteThumb.tsx'
import styles from './quotes.module.css'

interface Props {
  ctl: SignedIn
  quote: ImQuote
  /** The message was taken back: nothing of it shows. */
  isWithdrawn?: boolean | undefined
  /** What the sender is called here. */
  nameOf?: (sender: string) => string
}

/** The message that another one answers, wherever that is shown. */
export function QuotePreview({ ctl, quote, isWithdrawn = false, nameOf = (sender) => sender }: Props) {
  const tr = useTr()
  const name = nameOf(quote.sender)
  const card = isWithdrawn ? undefined : mediaPreviewShape(quote.media)
  if (!card) {
    const gone = isWithdrawn ? tr('[已撤回]') : hasExpiredMedia(quote) && tr('文件已过期')
    return <span className={styles.line}>{`${name}: ${gone || quote.excerpt}`}</span>
  }
  return (
    <QuoteLines thumb={<QuoteThumb ctl={ctl} card={card} />} name={name}>
      <span>{kindText(card, tr)}</span>
    </QuoteLines>
  )
}

function kindText({ shape, name, durationMs }: MediaPreviewShape, tr: Translate) {
  if (shape === 'image') return tr('图片')
  if (shape === 'video') return tr('视频')
  return shape === 'voice' ? `${tr('语音')} ${durationLabel(durationMs)}`.trim() : name
}
