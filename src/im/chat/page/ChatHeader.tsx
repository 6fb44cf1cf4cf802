/*
 * Draws the header of a chat: its title, a note and the buttons that suit its kind. The
 * conversation and the visit come from the chat's context, and chatKindOf decides which buttons
 * appear. Those defined here only lead on, to a page or layer of the visit, to a person or to the
 * workbench room.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { useColleagueDistinction } from '#people/roster/useColleagueNotes.ts'
import { partnerIdOf } from '#shared/im/agentIds.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { openRoom } from '#ui/rooms.ts'
import { AutoReadToggle } from '#voice/speech/AutoReadControls.tsx'
import { ChatFace } from '../../ChatFace.tsx'
import { useGroupNotes } from '../../data/chats/useGroupNotes.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { chatKindOf, directPeer } from '../chatKind.ts'
import { useIsGone } from '../group/useIsGone.ts'
import { useOpenTodos } from '../group/useOpenTodos.ts'
import { useAgentLook } from '../rows/useAgent.ts'
import styles from './ChatHeader.module.css'
import { ChatTitle } from './ChatTitle.tsx'
import { useOpenPerson } from './useOpenPerson.ts'

/** Says with whom the chat is, and leads to what can be set for it. */
export function ChatHeader({ closes, onBack }: { closes: boolean; onBack: () => void }) {
  const tr = useTr()
  const row = useConversation()
  const conv = useConv()
  const isFileTransfer = chatKindOf(conv, row) === 'fileTransfer'
  const { ctl } = useIm()
  const { distinctionOf } = useContactNameResolver(ctl)
  const group = useGroupNotes(ctl).get(conv)
  const { model } = useAgentLook(partnerIdOf(row))
  const peer = directPeer(conv, row)
  const colleague = useColleagueDistinction(ctl)(row?.colleagueId)
  // Missing parts are dropped before joining, so the dot stands only between two. With neither,
  // this is an empty string, and the group's note or else the peer's distinction takes its place.
  const note = [colleague, model].filter(Boolean).join(' · ')
  return (
    <PageHeader
      title={<ChatTitle />}
      note={note || group || (peer && distinctionOf(peer))}
      closes={closes}
      onBack={onBack}
      actions={<ChatActions />}
    >
      {isFileTransfer && <p className={styles.keptFor}>{tr('文件仅保留3天，请及时下载保存')}</p>}
    </PageHeader>
  )
}

function ChatActions() {
  const tr = useTr()
  const { layers, pages } = useVisit()
  const conv = useConv()
  const row = useConversation()
  // The buttons with the more icon exclude each other by kind. A file transfer has none of them
  // and shows only the face.
  const kind = chatKindOf(conv, row)
  // This is the last hook, so returning here can't change the order of hooks. A chat that is gone
  // loses all its buttons, the face included.
  if (useIsGone()) return null
  return (
    <>
      <Face />
      {kind !== 'fileTransfer' && <AutoReadToggle scope="im" />}
      {kind === 'group' && <WorkbenchButton />}
      {kind === 'direct' && (
        <IconButton icon="more" label={tr('聊天信息')} onClick={() => pages.open({ kind: 'info' })} />
      )}
      {(kind === 'colleague' || kind === 'assistant') && row && (
        <IconButton
          icon="more"
          label={tr(kind === 'colleague' ? '同事资料' : '助理资料')}
          onClick={() => layers.show({ kind: 'ai' })}
        />
      )}
      {kind === 'group' && <GroupMenuButton />}
    </>
  )
}

function WorkbenchButton() {
  const tr = useTr()
  const conv = useConv()
  // Resolved while rendering, since open runs on a click, where no hook may be called.
  const title = useChatTitle(conv, useConversation())
  const open = () => openRoom({ room: 'workbench', conv, title })
  return <IconButton icon="briefcase" label={tr('工作台')} onClick={open} />
}

function GroupMenuButton() {
  const tr = useTr()
  const { layers } = useVisit()
  const openTodos = useOpenTodos()
  return (
    <IconButton
      icon="more"
      label={tr('更多')}
      count={openTodos}
      onClick={() => layers.show({ kind: 'groupMenu' })}
    />
  )
}

function Face() {
  const tr = useTr()
  const { pages } = useVisit()
  const conv = useConv()
  const row = useConversation()
  const title = useChatTitle(conv, row)
  // Called for a group too, because hooks must run on every render; a group then ignores the
  // answer and takes its own handler.
  const openPerson = useOpenPerson(directPeer(conv, row))
  const face = <ChatFace conv={conv} row={row} title={title} size={30} />
  const isGroup = chatKindOf(conv, row) === 'group'
  const openGroupSettings = () => pages.open({ kind: 'groupSettings' })
  const open = isGroup ? openGroupSettings : openPerson
  // With no person to open, the face is a plain span, so that no button stands there without
  // effect. A group doesn't come here, as its handler is always defined.
  if (!open) return <span className={styles.face}>{face}</span>
  return (
    <button
      type="button"
      className={styles.face}
      aria-label={tr(isGroup ? '群设置' : '查看资料')}
      onClick={open}
    >
      {face}
    </button>
  )
}
