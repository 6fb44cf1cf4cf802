/*
 * Lays out the conversation from top to bottom: a placeholder until it is loaded, the transcript,
 * the current turn, a read error and the queue. Transcript messages come from the conversation's
 * store, while `Live` reads the run's store, which keeps what was said until the transcript has
 * it.
 */
import { ChatThread } from '#agent/chat/thread/ChatThread.tsx'
import { LatestMessages } from '#agent/chat/thread/LatestMessages.tsx'
import { StatusLine } from '#agent/render/message/Notes.tsx'
import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import { awayText } from './awayText.ts'
import type { ClaudeConversation } from './ClaudeConversation.ts'
import { ClaudeMessageRow } from './ClaudeMessageRow.tsx'
import { ClaudeQueue } from './ClaudeQueue.tsx'
import { ClaudeStepsText } from './ClaudeStepsText.tsx'

interface Props {
  chat: ClaudeConversation
  position: ThreadPosition
  reach: HostReach
}

/** The session from its oldest message that is shown to what still waits to be sent. */
export function ClaudeThread({ chat, position, reach }: Props) {
  const tr = useTr()
  const isLoaded = useStore(chat, ({ isLoaded }) => isLoaded)
  const messages = useStore(chat, ({ messages }) => messages)
  const readError = useStore(chat, ({ readError }) => readError)
  const cwd = useStore(chat, ({ cwd }) => cwd)
  const isNew = useStore(chat, ({ id }) => id === undefined)
  // A new chat can lack an id while its first message is already leaving, so `sent` is checked
  // too; otherwise the empty state would stand above that message. The hook comes first in the
  // condition because behind `isNew &&` it would be skipped on some renders.
  const isUnused = useStore(chat.run, ({ sent }) => sent === undefined) && isNew
  return (
    <ChatThread position={position}>
      {!isLoaded && reach === 'there' && <ConversationSkeleton transcript />}
      {!isLoaded && reach !== 'there' && <StatusLine>{tr(awayText[reach])}</StatusLine>}
      {isUnused && <EmptyState scene="code" text={cwd} />}
      <LatestMessages
        messages={messages}
        position={position}
        render={(message) => <ClaudeMessageRow message={message} />}
      />
      <Live chat={chat} reach={reach} />
      {readError && <Notice tone="danger">{tr(readError)}</Notice>}
      <ClaudeQueue chat={chat} reach={reach} />
    </ChatThread>
  )
}

/** The message that leaves, and what the agent makes of it. */
function Live({ chat, reach }: Omit<Props, 'position'>) {
  const tr = useTr()
  // The end of a run doesn't clear its entries or text, so words can still show here with
  // `running` false. The thinking line needs a running turn with no text being written, no open
  // request and the computer in reach.
  const { sent, entries, text, running, request } = useStore(chat.run)
  // Finished entries and the text being written are split into steps and words as one string.
  // Empty pieces are dropped first: entries 'a' and 'b' with an empty text give 'a', a blank line
  // and 'b', with no gap at the end.
  const said = [...entries, text].filter(Boolean).join('\n\n')
  return (
    <>
      {sent && <ClaudeMessageRow message={sent} />}
      {said && <ClaudeStepsText text={said} streaming={running && text !== ''} />}
      {running && !text && !request && reach === 'there' && (
        <StatusLine busy>{tr('Claude 正在思考…')}</StatusLine>
      )}
    </>
  )
}
