/*
 * Lists the hand-overs of the account and opens one of them in its own sheet. The list is created
 * once in the outer component and read again at intervals while its sheet is on screen. Opening a
 * row replaces the history with the sheet of that hand-over, and closing that brings the history
 * back.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { type Close, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { HandoverList } from './HandoverList.ts'
import { HandoverSheet } from './HandoverSheet.tsx'
import { handoverStateLabel } from './handoverRecord.ts'
import styles from './moving.module.css'
import { Hint, ReadProblem, useFollowing } from './Parts.tsx'

/**
 * The pause in milliseconds that is given to useFollowing, so five seconds.
 */
const pollMs = 5000

interface Props {
  ctl: MultiNodeController
  onClose: Close
}

/** Every hand-over that the user has offered or was offered. */
export function HandoverHistory({ ctl, onClose }: Props) {
  // Kept here and not in HistorySheet, which is unmounted while a hand-over is open; the rows are
  // therefore still there on the way back.
  const [list] = useState(() => new HandoverList(ctl))
  const handover = useOver<string>()
  const { now } = useStore(handover)
  // Closes with now.close, which ends only the single hand-over; onClose would end the whole
  // history.
  if (now) return <HandoverSheet ctl={ctl} id={now.what} onClose={now.close} />
  return <HistorySheet list={list} onOpen={handover.open} onClose={onClose} />
}

interface SheetProps {
  list: HandoverList
  onOpen: (id: string) => void
  onClose: Close
}

/**
 * A component of its own, so that following the list is tied to the history being on screen.
 */
function HistorySheet({ list, onClose, onOpen }: SheetProps) {
  const tr = useTr()
  // An error and earlier rows can exist together; both are shown then, so a failed refresh doesn't
  // empty the list. Undefined handovers mean not read yet, an empty array means there are none.
  const { readError, value } = useStore(list)
  const { accountId, handovers } = value
  useFollowing(list, true, pollMs)
  return (
    <Sheet title={tr('交接记录')} close={onClose}>
      <div className={`${styles.content} ${styles.list}`}>
        <Hint>{tr('私聊卡片找不到时，也可在这里继续接收、查看进度或处理失败的转交。')}</Hint>
        {readError && (
          <ReadProblem text={readError} label={tr('刷新状态')} onRetry={() => void list.refresh()} />
        )}
        {!handovers && !readError && <Hint>{tr('加载中…')}</Hint>}
        {handovers?.length === 0 && <Hint>{tr('暂无交接记录')}</Hint>}
        {handovers && handovers.length > 0 && (
          <Card>
            {handovers.map(({ id, name, recipientName, senderAccountId, senderName, state, targetName }) => {
              // Decides which side is named. If the account sent it, the row shows the recipient
              // and the state in the sender's words; otherwise it shows the sender and the
              // recipient's words.
              const isSent = senderAccountId === accountId
              return (
                <Row
                  key={id}
                  title={targetName || name}
                  note={
                    <>
                      {tr(isSent ? '接收人' : '发送人')} <bdi>{isSent ? recipientName : senderName}</bdi>
                      {` · ${tr(handoverStateLabel(state, isSent ? 'sender' : 'recipient'))}`}
                    </>
                  }
                  onClick={() => onOpen(id)}
                />
              )
            })}
          </Card>
        )}
      </div>
    </Sheet>
  )
}
