/*
 * Warns in the chat while the text draft or a waiting voice recording is marked unsafe, and
 * renders nothing when neither is.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { useComposerDraft } from '../ChatContext.ts'
import type { ChatVoice } from './ChatVoice.ts'
import styles from './DraftWarning.module.css'

/** Says that what is written here won't outlive the page. */
export function DraftWarning({ voice }: { voice: ChatVoice }) {
  const tr = useTr()
  const isUnsafe = useStore(useComposerDraft(), ({ isUnsafe }) => isUnsafe)
  // One unsafe recording among those waiting is enough for the warning.
  const isSpokenUnsafe = useStore(voice, ({ waiting }) => waiting.some(({ isUnsafe }) => isUnsafe))
  if (!isUnsafe && !isSpokenUnsafe) return null
  return (
    <p role="alert" className={styles.warning}>
      {tr('手机存不下这份草稿，离开对话前请先发送')}
    </p>
  )
}
