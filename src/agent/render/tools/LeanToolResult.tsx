/*
 * Draws a tool result of which a shortened copy came first, by handing it to ToolCallCard. Until
 * the full block is there, the card gets the output, details and images of the copy; afterwards
 * those of the block take their place. The footer travels along as a prop, so the card that ends
 * up drawing the result decides where it goes.
 */
import { useTr } from '#i18n/locale.ts'
import { toolOutputText } from '#shared/transcript/reasoning.ts'
import type { LeanBlockRef } from '../reasoning/leanBlocks.ts'
import { formatLeanSize } from '../reasoning/sizes.ts'
import { useLeanBlock } from '../reasoning/useLeanBlock.ts'
import { ToolCallCard, type ToolCallProps } from './ToolCallCard.tsx'
import styles from './tools.module.css'

/** A result of which the computer sent the beginning; the rest comes when somebody asks for it. */
export function LeanToolResult({
  lean,
  output,
  details,
  images,
  ...rest
}: ToolCallProps & { lean: LeanBlockRef }) {
  const { full, loading, error, load } = useLeanBlock(lean)
  // A loaded block of another type leaves the copy's fields on show, though the footer then counts
  // as loaded.
  const result = full?.type === 'tool_result' ? full : undefined
  // While this holds, the card hides the diff's lines and the footer offers the diff instead of
  // the output.
  const isDiffPending = !full && lean.diffBytes !== undefined
  return (
    <ToolCallCard
      {...rest}
      output={result ? toolOutputText(result) : output}
      details={result ? result.details : details}
      images={result?.images ?? images}
      leanPending={!full}
      leanDiff={isDiffPending}
      leanFooter={
        <Footer
          size={formatLeanSize(lean.diffBytes ?? lean.bytes)}
          state={{ isLoaded: full !== undefined, isDiff: isDiffPending, loading, error }}
          onLoad={load}
        />
      }
    />
  )
}

interface FooterProps {
  size: string
  state: { isLoaded: boolean; isDiff: boolean; loading: boolean; error?: string }
  onLoad: () => void
}

function Footer({ size, state, onLoad }: FooterProps) {
  const tr = useTr()
  const { isLoaded, isDiff, loading, error } = state
  if (isLoaded) {
    return (
      <p className={styles.footer} data-note>
        {tr('完整内容')} · {size}
      </p>
    )
  }
  const offer = `${isDiff ? tr('显示完整差异') : tr('显示完整输出')} · ${size}`
  // False without an error, so the button falls back to the offer. After a failure the same button
  // tries again through onLoad.
  const failure = error !== undefined && `${tr('加载失败：')}${error} · ${tr('点此重试')}`
  return (
    <button type="button" className={styles.footer} disabled={loading} onClick={onLoad}>
      {loading ? tr('正在加载完整内容…') : failure || offer}
    </button>
  )
}
