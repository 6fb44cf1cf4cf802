/*
 * Draws one message, either as the user's own or as a reply. An own message turns into an editor
 * while the chat store holds a draft for its id. A reply is sorted into thoughts, pictures and
 * text, which are drawn in this order wherever they stood in the content. The memo compares props
 * by identity, so a changed message has to come as a new object.
 */
import { memo } from 'react'
import { MessageRow } from '#agent/render/MessageRow.tsx'
import { AssistantReplyBubble } from '#agent/render/message/AssistantReplyBubble.tsx'
import { MessageMeta } from '#agent/render/message/MessageMeta.tsx'
import { OwnMessage } from '#agent/render/message/own/OwnMessage.tsx'
import { UserWords } from '#agent/render/message/own/UserMessageText.tsx'
import { ReasoningBlock } from '#agent/render/reasoning/ReasoningBlock.tsx'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostedChat } from '../HostedChat.ts'
import { draftFor } from '../HostedChatView.ts'
import { isEditable, type TopChatImage, type TopChatMessage, textOfTopChat } from '../records.ts'
import { HostedPictures } from './HostedPictures.tsx'
import { RerunEditor } from './RerunEditor.tsx'

interface Props {
  chat: HostedChat
  message: TopChatMessage
  /** It is still being written. */
  live?: boolean
}

/** One message; it is drawn again only when it changes. */
export const HostedMessage = memo(function HostedMessage(props: Props) {
  const tr = useTr()
  // Everything that isn't from the user goes the way of a reply, messages with the role 'tool'
  // included.
  const isOwn = props.message.role === 'user'
  return (
    <MessageRow record={props.message} author={isOwn ? tr('我') : 'Pemberlo'}>
      {isOwn ? <Own {...props} /> : <Reply {...props} />}
    </MessageRow>
  )
})

/**
 * Pictures that a tool brought are lifted out of their part and keep their place among the others.
 */
const picturesOf = ({ content }: TopChatMessage): readonly TopChatImage[] =>
  content.flatMap((part) => (part.type === 'image' ? [part] : part.type === 'tool_result' ? part.images : []))

function Own({ chat, message }: Props) {
  const tr = useTr()
  const draft = useStore(chat, ({ messageEdits }) => draftFor(messageEdits, message.id))
  const pictures = picturesOf(message)
  // Compared with undefined and not just tested for truth, so that emptying the text wouldn't
  // close the editor.
  if (draft !== undefined)
    return <RerunEditor chat={chat} id={message.id} draft={draft} imageCount={pictures.length} />
  const text = textOfTopChat(message)
  // A message of pictures alone can't be edited, and neither can one whose id still begins with
  // "local-".
  const canEdit = isEditable(message) && !isBlank(text)
  return (
    <OwnMessage>
      <HostedPictures pictures={pictures} mine />
      {!isBlank(text) && <UserWords words={text} locations={[]} files={[]} />}
      <MessageMeta
        createdAt={message.createdAt}
        text={text}
        editLabel={tr('编辑消息')}
        onEdit={canEdit ? () => chat.rewriting.editMessage(message) : undefined}
      />
    </OwnMessage>
  )
}

function Reply({ message, live = false }: Props) {
  const { content, createdAt } = message
  const thoughts = content.flatMap((part) => (part.type === 'thinking' ? [part.text] : [])).join('\n')
  // Empty parts are left out so that they add no blank lines: 'a', '' and 'b' become two
  // paragraphs, not three.
  const text = content.flatMap((part) => (part.type === 'text' && part.text ? [part.text] : [])).join('\n\n')
  const pictures = picturesOf(message)
  // There is no meta line while the reply is still being written; live then makes this false,
  // which React doesn't draw.
  const meta = !live && <MessageMeta createdAt={createdAt} text={text} aiGenerated />
  // Thoughts count as active only until the first text arrives. A finished reply with pictures but
  // no words gets its meta line after the bubble, too.
  return (
    <>
      {thoughts && <ReasoningBlock text={thoughts} active={live && !text} />}
      <HostedPictures pictures={pictures} />
      <AssistantReplyBubble text={text} streaming={live} showLinkCards footer={meta} />
      {isBlank(text) && pictures.length > 0 && meta}
    </>
  )
}
