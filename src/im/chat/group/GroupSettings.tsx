/*
 * Builds the settings page of a group: its members, name, type and announcement, its switches, and
 * the way out. GroupSettings loads the info and shows a spinner or an error until there is some;
 * Settings then lays out the cards from it. Switches and rows act directly on the group, the task
 * cards or the visit's pages and layers. LeaveRow asks first, then starts leaving or dissolving
 * the group and closes the chat.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Card } from '#ui/kit/Card.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { AutoReadSwitchRow } from '#voice/speech/AutoReadControls.tsx'
import { useGroupNotes } from '../../data/chats/useGroupNotes.ts'
import type { ImGroupInfo } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import { GroupMemberGrid } from './GroupMemberGrid.tsx'
import { GroupNameRow } from './GroupNameRow.tsx'
import { GroupTypeRows } from './GroupTypeRows.tsx'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'

/** Who is in the group, and what can be set for it. */
export function GroupSettings({ onBack }: ChatPageProps<'groupSettings'>) {
  const tr = useTr()
  const { group, hasFailed, info, isGone } = useGroup()
  // Loads again when the group object changes. The void keeps the promise from being returned,
  // since React would take a returned value for the effect's cleanup.
  useEffect(() => void group.loadGroupInfo(), [group])
  // The condition for retrying holds only while there is nothing to show: info from an earlier
  // load ends it, and so does a group that is gone.
  useRetries(hasFailed && !info && !isGone, group.loadGroupInfo)
  const row = useConversation()
  const listedTitle = useChatTitle(useConv(), row)
  // The conversation's row fills in until the info arrives. With neither, count stays undefined
  // and the title shows the name without a number.
  const count = info ? info.members.length + info.agents.length : row && row.memberCount + row.agentCount
  // The title in the info wins over the one from the list, and a general word for a group chat
  // stands in when both are empty.
  const name = info?.title || listedTitle || tr('群聊')
  const title = count === undefined ? name : `${name} · ${counted(count, tr('人'))}`
  // Info is tested before failure, so a reload that fails leaves the settings on screen instead of
  // replacing them with the error.
  return (
    <ChatSubpage title={title} onBack={onBack}>
      <div className={styles.content}>
        {info ? (
          <Settings info={info} />
        ) : hasFailed ? (
          <ErrorState scene="message" message={tr('加载失败')} onRetry={() => void group.loadGroupInfo()} />
        ) : (
          <p className={styles.waiting}>
            <Spinner size={14} />
            {tr('加载中…')}
          </p>
        )}
      </div>
    </ChatSubpage>
  )
}

function Settings({ info }: { info: ImGroupInfo }) {
  const tr = useTr()
  const { messaging } = useIm()
  const { layers, pages } = useVisit()
  const conv = useConv()
  // The voice switch is open to whoever may edit the group and also to a member with an agent of
  // their own in it; for others it is disabled but still shows its state.
  const { group, hasOwnAgent, isOwner, mayEdit } = useGroup()
  // Read through the store, so the switch and its note turn over together after a toggle.
  const hidesCards = useStore(messaging.taskCards, () => messaging.taskCards.isAgentCardsHidden(conv))
  return (
    <>
      <GroupMemberGrid info={info} />
      <Card>
        <GroupNameRow title={info.title} />
        <GroupTypeRows info={info} />
        <Row
          title={tr('群公告')}
          value={
            <span className={styles.firstWords}>{info.announcement.split('\n', 1)[0] || tr('未设置')}</span>
          }
          short
          onClick={() => pages.open({ kind: 'announcement' })}
        />
      </Card>
      <Card>
        <AutoReadSwitchRow scope="im" />
        <Row
          title={tr('隐藏 AI 同事的过程卡片')}
          note={tr(hidesCards ? '只看回复' : '显示过程')}
          control={<Switch checked={hidesCards} onChange={() => messaging.taskCards.toggle(conv)} />}
        />
        <Row
          title={tr('语音自动唤醒 AI')}
          note={tr(info.voiceAutoAgent ? '已开启' : '已关闭')}
          control={
            <Switch
              checked={info.voiceAutoAgent}
              disabled={!mayEdit && !hasOwnAgent}
              onChange={(enabled) => void group.setVoiceAutoAgent(enabled)}
            />
          }
        />
      </Card>
      <Card>
        <Row title={tr('查找聊天记录')} onClick={() => layers.show({ kind: 'search' })} />
        <Row
          title={tr('举报')}
          onClick={() => layers.show({ kind: 'report', target: { kind: 'group', conv } })}
        />
      </Card>
      <Card>
        {/* The question closes when the group is handed over meanwhile. */}
        <LeaveRow key={String(isOwner)} isOwner={isOwner} />
      </Card>
    </>
  )
}

/**
 * Dissolving and leaving share this row. The caller's key remounts it when ownership changes, so a
 * question worded for an owner isn't answered by somebody who has stopped being one.
 */
function LeaveRow({ isOwner }: { isOwner: boolean }) {
  const tr = useTr()
  const { ctl, places } = useIm()
  const confirm = useConfirm()
  const { group } = useGroup()
  const conv = useConv()
  const name = useChatTitle(conv, useConversation())
  const note = useGroupNotes(ctl).get(conv)
  const word = tr(isOwner ? '解散群聊' : '退出群聊')
  const leave = async () => {
    const message = tr(isOwner ? '确定解散这个群？' : '确定退出这个群？')
    // The group's note is added to make clear which chat is meant: the name "Trip" with the note
    // "May" gives "Trip (May)".
    const title = note ? `${name} (${note})` : name
    if (!(await confirm({ title, message, confirmText: word, danger: true }))) return
    // The request is started but not awaited, so the chat closes at once whatever the answer will
    // be. Both happen only after a confirmed question.
    void (isOwner ? group.dissolve() : group.leave())
    places.closeChat()
  }
  return <Row danger title={word} leads="nowhere" onClick={() => void leave()} />
}
