import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { useFollowEnd } from '../useFollowEnd.ts'
import type { LeanBlockRef } from './leanBlocks.ts'
import styles from './reasoning.module.css'
import { formatLeanSize, formatThinkingTime } from './sizes.ts'
import { useLeanBlock } from './useLeanBlock.ts'
import { useThinkingTime } from './useThinkingTime.ts'

interface Props {
  text: string
  /** The model is still thinking this. */
  active?: boolean
  /** Where the text is to be had when the computer left it out. */
  lean?: LeanBlockRef
}

/** From this size on, the empty body takes the room that the text will need. */
const tallFromBytes = 1500

/** What the model thought before it answered, folded up at first. */
export function ReasoningBlock({ text, active = false, lean }: Props) {
  const [isOpen, setIsOpen] = useState(false)
  // What came in word by word stays readable when the stored message leaves it out.
  const [seen, setSeen] = useState(text)
  if (text && text !== seen) setSeen(text)
  const { full, loading, error, load } = useLeanBlock(lean)
  const shown = full?.type === 'reasoning' ? full.text : seen
  const isPending = lean !== undefined && isBlank(shown) && !full
  if (isBlank(shown) && !active && !isPending) return null

  const toggle = () => {
    setIsOpen(!isOpen)
    if (!isOpen && isPending && !loading) void load()
  }

  return (
    <div className={styles.block}>
      <button type="button" className={styles.head} aria-expanded={isOpen} onClick={toggle}>
        <ThinkingLabel active={active} />
        {isPending && <span className={styles.size}>{formatLeanSize(lean.bytes)}</span>}
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
      </button>
      {isOpen && isPending && (
        <div className={styles.body} data-tall={lean.bytes >= tallFromBytes || undefined}>
          <PendingBody error={error} onRetry={load} />
        </div>
      )}
      {isOpen && !isPending && !isBlank(shown) && <ThinkingText text={shown} active={active} />}
    </div>
  )
}

/** These words are the same in every language. Only they are drawn anew while the clock runs. */
function ThinkingLabel({ active }: { active: boolean }) {
  const seconds = useThinkingTime(active)
  const time = formatThinkingTime(seconds)
  return (
    <span className={styles.label}>
      <Glyph char="💭" />
      {active ? `思考中 ${time}` : seconds > 0 ? `已思考 ${time}` : '思考过程'}
    </span>
  )
}

function PendingBody({ error, onRetry }: { error?: string; onRetry: () => void }) {
  const tr = useTr()
  if (error === undefined) return tr('正在加载思考内容…')
  return (
    <button type="button" className={styles.retry} onClick={onRetry}>
      {tr('加载失败：')}
      {error} · {tr('点此重试')}
    </button>
  )
}

function ThinkingText({ text, active }: { text: string; active: boolean }) {
  const body = useFollowEnd<HTMLDivElement>(active, text)
  return (
    <div ref={body} className={styles.body}>
      {text}
    </div>
  )
}
