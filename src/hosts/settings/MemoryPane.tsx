/*
 * Shows what an assistant remembers, with a search and a way to delete single entries.
 * AssistantMemory holds the listing, the result of a search and what is under way, and the pane
 * renders its snapshot; the text in the search field is local and goes to the store through
 * onApply. Loading starts when the computer is there. Without a listing NoAnswer stands here,
 * waiting on undefined and giving the computer up as too old on null.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { counted } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import type { AskAssistant } from './AssistantAnswer.ts'
import { AssistantMemory } from './AssistantMemory.ts'
import styles from './AssistantSettingsPage.module.css'
import type { MemoryEntry, MemoryListing } from './assistantRecords.ts'
import { NoAnswer } from './NoAnswer.tsx'

export function MemoryPane({ ask, reach }: { ask: AskAssistant; reach: HostReach }) {
  const tr = useTr()
  const confirm = useConfirm()
  const order = useLateWord()
  const [memory] = useState(() => new AssistantMemory(ask))
  const [query, setQuery] = useState('')
  const { listing, found, isDeleting, isSearching } = useStore(memory)
  // leave is the cleanup itself, so it is called when the pane goes, not when it comes.
  useEffect(() => memory.leave, [memory])
  useEffect(() => {
    if (reach === 'there') void memory.load()
  }, [memory, reach])

  const remove = async ({ id, text }: MemoryEntry) => {
    const isMeant = await confirm({
      title: tr('确认删除'),
      message: text,
      confirmText: tr('删除'),
      danger: true,
    })
    if (!isMeant) return
    // Ordered before the wait, so that the word is tied to the text of this memory. A failure goes
    // to tell, which reaches a user who has left the page, and to a dialog as well; caught here,
    // it doesn't become an unhandled rejection.
    const tell = order(text)
    await memory.delete(id).catch((error) => {
      tell(error)
      return confirm({
        title: tr('删除失败'),
        message: tr(errorMessage(error)),
        confirmText: tr('知道了'),
        hideCancel: true,
      })
    })
  }

  if (!listing)
    return (
      <NoAnswer
        reach={reach}
        isWaiting={listing === undefined}
        tooOld="这台电脑的 Pemberlo 版本还不支持远程管理记忆，升级后可用。"
        onRetry={() => void memory.load()}
      />
    )
  // found has three meanings: undefined is no search, so the listing is shown; null is a failed
  // one, so nothing is listed and the alert appears; an array replaces the listing, even when it
  // is empty.
  const entries = found === null ? [] : (found ?? listing.entries)
  return (
    <>
      <MemoryHead {...listing} />
      <div className={styles.search}>
        <SearchField
          value={query}
          onChange={setQuery}
          onApply={memory.search}
          placeholder={tr('搜索记忆（第 200 条以外的靠它找）')}
        />
      </div>
      {entries.length > 0 ? (
        <Card>
          {entries.map((entry) => (
            <Row
              key={entry.id}
              title={entry.text}
              note={entry.kind + (entry.isLearned ? ` · ${tr('自动学习')}` : '')}
              action={
                <IconButton
                  icon="trash"
                  tone="dim"
                  label={tr('删除')}
                  aria-description={entry.text}
                  disabled={isDeleting}
                  onClick={() => void remove(entry)}
                />
              }
            />
          ))}
        </Card>
      ) : found === null ? (
        <p role="alert" className={styles.waiting}>
          {tr('读取失败')}
          <Button kind="text" size="small" busy={isSearching} onClick={() => void memory.searchAgain()}>
            {tr('重试')}
          </Button>
        </p>
      ) : (
        <p className={styles.waiting}>{query ? tr('没有匹配的记忆。') : tr('它还什么都没记住。')}</p>
      )}
    </>
  )
}

/**
 * With 1 entry of 350 it says that the latest 1 of 350 are shown; when total isn't above the
 * number listed, the count stands alone. Of the two warnings the one about unreadable memories
 * goes first and hides the other.
 */
function MemoryHead({ entries: { length }, total, isIncomplete, isDegraded }: MemoryListing) {
  const tr = useTr()
  const warning = isIncomplete
    ? tr('部分记忆读不出来 —— 它们还在，只是这一刻读不到')
    : isDegraded && tr('语义召回暂时降级（已回退关键词）')
  return (
    <p className={styles.head}>
      {total > length
        ? `${tr('显示最近')} ${length} / ${tr('共')} ${total} ${tr('条')}`
        : counted(total, tr('条'))}
      {warning && <span className={styles.warning}> · {warning}</span>}
    </p>
  )
}
