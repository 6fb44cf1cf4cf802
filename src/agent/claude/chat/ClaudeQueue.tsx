/*
 * Shows each queued message as a waiting bubble with the reason it waits and a way to cancel it.
 * Cancelling removes the entry straight from the outbox's queue, while resuming a held queue and
 * sending an entry without its lost pictures go through the conversation.
 */
import { WaitingAction, WaitingBubble } from '#agent/chat/rows/WaitingBubble.tsx'
import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { counted } from '#shared/text/translate.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ClaudeConversation } from './ClaudeConversation.ts'

interface Props {
  chat: ClaudeConversation
  reach: HostReach
}

const waitsFor = {
  away: '电脑上线后，打开本应用即送达',
  'no link': '联网后，打开本应用即送达',
  there: '排队中',
} as const

/** What the user sent that hasn't had its turn. */
export function ClaudeQueue({ chat, reach }: Props) {
  const tr = useTr()
  // The outbox can replace its queue, as when a new chat gets its session, so the current queue is
  // followed first and its entries after that.
  const queue = useStore(chat.outbox, ({ queue }) => queue)
  const { entries, held } = useStore(queue)
  // The pause notice stays away during a turn, even if the queue is held and has entries.
  const running = useStore(chat.run, ({ running }) => running)
  return (
    <>
      {held && entries.length > 0 && !running && (
        <Notice>
          {tr('已暂停排队')} · <WaitingAction onPress={chat.resume}>{tr('继续')}</WaitingAction>
        </Notice>
      )}
      {entries.map(({ id, text, images, lost }) => (
        <WaitingBubble key={id} id={id} text={text} images={images} imageCount={lost} queued>
          {lost ? tr('图片没有保存下来') : tr(waitsFor[reach])}
          {images.length > 0 && ` · ${counted(images.length, tr('张图'))}`}
          {lost && (text || images.length > 0) && (
            <WaitingAction onPress={() => chat.sendAsIs(id)}>{tr('现在发送')}</WaitingAction>
          )}
          <WaitingAction title={tr('取消这条排队')} onPress={() => queue.remove(id)}>
            {tr('取消')}
          </WaitingAction>
        </WaitingBubble>
      ))}
    </>
  )
}
