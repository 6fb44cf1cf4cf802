import { useTr } from '#i18n/locale.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { exportChatHistory } from '../exportChatHistory.ts'
import styles from './ConversationActionSheet.module.css'
import { clearHistory, hideChat, isUnread, setMuted, setPinned, toggleUnread } from './chatActions.ts'

interface Props {
  row: ImConversation
  title: string
  close: () => void
}

/** What can be done with a conversation of the list. */
export function ConversationActionSheet({ row: held, title, close }: Props) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  // It may change, or go, while the sheet is open.
  const row = useStore(messaging.chats, () => messaging.chats.find(held.id)) ?? held
  const then = (act: () => unknown) => () => {
    close()
    void act()
  }
  const clear = async () => {
    const isMeant = await confirmDialog({
      title: `${tr('清空聊天记录')}？`,
      message: tr('删除后不可恢复。'),
      confirmText: tr('清空'),
      danger: true,
    })
    if (isMeant) await clearHistory(messaging, row)
  }
  const remove = async () => {
    const isGone = await hideChat(messaging, row)
    if (isGone && places.snapshot().visit?.conv === row.id) places.closeChat()
  }
  return (
    <Sheet title={title} close={close}>
      <div className={styles.groups}>
        <Card>
          <Row
            icon="pin"
            title={tr(row.pinned ? '取消置顶' : '置顶')}
            leads="nowhere"
            onClick={then(() => setPinned(messaging, row))}
          />
          <Row
            icon="bellOff"
            title={tr(row.muted ? '取消免打扰' : '消息免打扰')}
            leads="nowhere"
            onClick={then(() => setMuted(messaging, row))}
          />
          <Row
            icon="check"
            title={tr(isUnread(row) ? '标为已读' : '标记未读')}
            leads="nowhere"
            onClick={then(() => toggleUnread(messaging, row))}
          />
        </Card>
        <Card>
          <Row
            icon="download"
            title={tr('导出聊天记录')}
            leads="nowhere"
            onClick={then(() => exportChatHistory(ctl, messaging, { conv: row.id, title }))}
          />
        </Card>
        {!isFileTransferChat(row) && (
          <Card>
            <Row danger icon="eraser" title={tr('清空聊天记录')} leads="nowhere" onClick={then(clear)} />
            <Row danger icon="trash" title={tr('删除会话')} leads="nowhere" onClick={then(remove)} />
          </Card>
        )}
      </div>
    </Sheet>
  )
}
