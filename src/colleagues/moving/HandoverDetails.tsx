/*
 * Lays out one hand-over for reading: who is involved, how far it has come, and the notices that
 * fit its state. It sends nothing and keeps no state; everything follows from the record, the role
 * of the viewer and whether the card is a copy. What the recipient can fill in comes from the
 * caller as children.
 */
import type { ReactNode } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { hostDisplayName } from '#people/roster/hostPresence.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import {
  type ColleagueHandover,
  type HandoverRole,
  handoverPercent,
  handoverStateLabel,
  isFinished,
  isOpen,
} from './handoverRecord.ts'
import styles from './moving.module.css'
import { Hint, PlaceLine, StateOfThings } from './Parts.tsx'

interface Props {
  record: ColleagueHandover
  /**
   * Undefined if the viewer's part isn't known; the notices and the folder line meant for one side
   * are then left out.
   */
  role: HandoverRole | undefined
  /** It was opened from a copy of its card. */
  isCopy: boolean
  /**
   * Used here only to find the name of the target computer.
   */
  hosts: readonly HostRow[]
  /** The form in which the recipient says where the colleague is to live. */
  children: ReactNode
}

/** All that is known of a hand-over. */
export function HandoverDetails({ children, hosts, isCopy, record, role }: Props) {
  const tr = useTr()
  // Both conv and messageId are needed before the invitation counts as delivered. With just one of
  // them the sender is still told that the message is waiting.
  const { conv, error, messageId, state, targetCwd, targetHostId, transport, warnings } = record
  // Once it is finished, the progress, the kind of transport and the request to keep both
  // computers online make no sense any more and are hidden.
  const isOver = isFinished(record)
  return (
    <>
      <div className={styles.who}>
        <IconFace icon="robot" size={48} />
        <span>
          <b>{record.targetName || record.name}</b>
          {record.title && <small>{record.title}</small>}
          <small>
            <bdi>{record.senderName}</bdi> → <bdi>{record.recipientName}</bdi>
          </small>
        </span>
      </div>
      <StateOfThings
        title={tr(handoverStateLabel(state, role))}
        percent={isOver ? undefined : handoverPercent(record, role)}
        progress={tr('转交进度')}
      >
        {!isOver && transport && <p>{tr(transport === 'direct' ? '电脑直连传输' : '中继传输')}</p>}
        {isOpen(record) && <Deadline at={record.expiresAt} />}
      </StateOfThings>
      {state === 'expired' && <Hint>{tr('交接已过期，临时资料会自动清理；原电脑上的同事和文件保留。')}</Hint>}
      {role === 'sender' && !isOver && !(conv && messageId) && (
        <Notice>{tr('转交邀请已创建，私聊通知正在等待发送。可从交接记录继续查看。')}</Notice>
      )}
      {isCopy && <Notice>{tr('这是转交卡片的副本。请回到双方原始私聊中的卡片处理。')}</Notice>}
      {error && <Notice tone="danger">{tr(error)}</Notice>}
      {warnings.map((warning) => (
        <Notice key={warning} tone="warning">
          {tr(warning)}
        </Notice>
      ))}
      {children ||
        (targetCwd && role === 'recipient' && (
          <PlaceLine
            label={tr('目标工作目录')}
            host={hostDisplayName(hosts, targetHostId, tr)}
            cwd={targetCwd}
          />
        ))}
      {state === 'completed' && (
        <Hint>
          {tr('转交已完成。请确认需要的工作目录文件已手工复制，并在目标电脑重新检查配置和暂停的计划。')}
        </Hint>
      )}
      {!isOver && state !== 'offered' && (
        <Hint>{tr('请保持两台电脑在线。可以关闭面板，稍后回到这张卡片查看进度。')}</Hint>
      )}
      <Hint>
        {tr(
          '历史对话、附件、项目记忆和私有技能会随同事转交；定时计划以暂停状态导入。知识库和账号权限不转交。',
        )}
      </Hint>
      <Hint>{tr('工作目录文件不会自动转交，请双方手工传送到新的工作目录。')}</Hint>
    </>
  )
}

/**
 * Shown only while the hand-over is open, as decided by the caller above. The seven days in the
 * text are fixed wording and aren't worked out from the time given.
 */
function Deadline({ at }: { at: number | undefined }) {
  const tr = useTr()
  // Every language other than English gets the Chinese form of the date.
  const language = useLocale() === 'en' ? 'en-US' : 'zh-CN'
  // Compared with undefined, not tested for being falsy, so only a missing time hides the
  // paragraph.
  if (at === undefined) return null
  // Takes milliseconds since 1970 and shows them in the time zone of the device.
  const time = new Date(at).toLocaleString(language, { dateStyle: 'medium', timeStyle: 'short' })
  return (
    <p>
      {tr('交接截止时间')}: {time}
      <br />
      {tr('发起后 7 天内未完成的交接会过期，临时传输资料自动清理。')}
    </p>
  )
}
