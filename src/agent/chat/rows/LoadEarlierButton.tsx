import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { earlierGaps } from '../transcript/paging.ts'
import styles from './MessageList.module.css'

interface Props {
  chat: ConversationCoordinator
  /** The entry of the archive above which it stands; without one it stands above the transcript. */
  before?: number
}

/** Stands where the list leaves something out, and brings it. */
export function LoadEarlierButton({ chat, before }: Props) {
  const tr = useTr()
  const pager = useStore(chat.pager)
  const gaps = earlierGaps(useStore(chat.transcript), useStore(chat.archive))
  const gap = gaps.find((one) => one.before === before)
  const isAsked = pager.before === before
  const isLoading = isAsked && pager.loading
  const load = () => void (before === undefined ? chat.loadEarlier() : chat.pager.loadArchived(before))
  return (
    <>
      {gap && (
        <div className={styles.middle}>
          <Button size="small" busy={isLoading} onClick={load}>
            {isLoading ? tr('正在加载…') : `${tr('查看更早的')} ${counted(gap.count, tr('条消息'))}`}
          </Button>
        </div>
      )}
      {isAsked && pager.error && (
        <p role="alert" className={styles.note}>
          {tr(pager.error)}
        </p>
      )}
    </>
  )
}
