import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import { QuotedInDraft } from '../quotes/QuotedInDraft.tsx'
import styles from './ResultComposer.module.css'

export interface ComposerReply {
  author: { name: string; kind: string }
  text: string
}

interface ReplyProps {
  reply: ComposerReply
  disabled: boolean
  onRemove: () => void
}

/** What is being answered. */
export function ReplyBanner({ reply: { author, text }, disabled, onRemove }: ReplyProps) {
  const tr = useTr()
  return (
    <QuotedInDraft disabled={disabled} onRemove={onRemove}>
      <span className={styles.author}>
        {`↩ ${author.name}`}
        {author.kind === 'ai' && <Tag tone="ai">{tr('自动通知')}</Tag>}
      </span>
      {text}
    </QuotedInDraft>
  )
}

interface FailedProps {
  name: string
  error: string
  onRetry?: () => void
}

export function FailedUpload({ name, error, onRetry }: FailedProps) {
  const tr = useTr()
  return (
    <p role="alert" className={styles.failure}>
      <span>{`${name} · ${tr(error)}`}</span>
      {onRetry && (
        <Button size="small" onMouseDown={preventButtonFocusSteal} onClick={onRetry}>
          {tr('重试')}
        </Button>
      )}
    </p>
  )
}
