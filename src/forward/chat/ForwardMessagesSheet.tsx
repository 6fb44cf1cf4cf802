import { useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { withdrawnIn } from '#im/data/threads/withdrawn.ts'
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { conversationLabel, type ImConversation } from '#shared/im/conversations.ts'
import { type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useRecipients } from '../picker/useRecipients.ts'
import { ForwardTargetPicker } from './ForwardTargetPicker.tsx'
import type { ForwardSource } from './forwardToTargets.ts'

interface Props {
  ctl: MultiNodeController
  /** The chat that the messages are from. */
  conv: string
  messages: readonly ImMessage[]
  /** As one record, else one by one. */
  merge?: boolean
  onClose: Close
  /** Everybody has got them; not called when the sheet was closed before that. */
  onForwarded?: () => void
}

/** Sends messages of a chat on to others. The relay copies them. */
export function ForwardMessagesSheet(props: Props) {
  const { conv, ctl, merge, onClose, onForwarded } = props
  const tr = useTr()
  const recipients = useRecipients(ctl, conv)
  const { nameForOthers } = useContactNameResolver(ctl)
  const sourceNow = (): ForwardSource | undefined => {
    const withdrawn = withdrawnIn(messagingFor(ctl).threads.of(conv).snapshot().rows)
    const left = props.messages.filter(({ seq }) => !withdrawn.has(seq))
    // One that was withdrawn since the sheet was opened would hold back the others: the relay refuses it.
    const messages = left.length > 0 ? left : props.messages
    // Its media may have expired since the sheet was opened.
    if (messages.some((message) => hasExpiredMedia(message))) return void showToast(tr('文件已过期'))
    const seqs = messages.map(({ seq }) => seq).sort((a, b) => a - b)
    const row = messagingFor(ctl).chats.find(conv)
    // What a computer has written or sent; one's own devices send each other what assistants say, too.
    const given = messages.filter(({ agent, senderBot }) => agent || senderBot || row?.kind === 'self')
    const selection = { conv, seqs, forPeople: wordsForPeople(given), files: filesIn(given) }
    if (!merge) return { kind: 'messages', ...selection }
    return { kind: 'record', ...selection, title: recordTitle(row, nameForOthers, tr) }
  }
  return (
    <ForwardTargetPicker
      ctl={ctl}
      title={tr('转发给')}
      searchHint={tr('搜索会话、联系人、AI 同事…')}
      recipients={recipients}
      sourceNow={sourceNow}
      onClose={onClose}
      onForwarded={onForwarded}
    />
  )
}

/** Of what assistants say, the relay would copy the paths of their computers as well. */
const wordsForPeople = (messages: readonly ImMessage[]) =>
  new Map(
    messages.flatMap(({ body, seq, type }): [number, string][] => {
      const words = type === 'text' ? replyForPeople(body) : body
      return words === body ? [] : [[seq, words]]
    }),
  )

const filesIn = (messages: readonly ImMessage[]) =>
  new Map(
    messages.flatMap(({ body, seq, type }): [number, ImFileBody][] => {
      const file = type === 'file' && parseFileBody(body)
      return file ? [[seq, file]] : []
    }),
  )

/** What the record of a chat is called where it is read. */
function recordTitle(
  row: ImConversation | undefined,
  nameForOthers: (account: string) => string,
  tr: Translate,
): string {
  if (!row) return tr('聊天记录')
  const names: Partial<Record<ImConversation['kind'], string>> = {
    direct: nameForOthers(row.peer),
    // Its title is the name of a computer.
    'assistant-private': tr('助理'),
  }
  const name = names[row.kind] ?? conversationLabel(row, tr)
  return `${row.kind === 'group' ? '' : tr('与')}${name}${tr('的聊天记录')}`
}
