/*
 * Lets the user reword a sent message and, after a confirmation, has the chat run again from it.
 * The component keeps no copy of the draft: it comes in as a prop, and each change goes out
 * through `writeMessageEdit`.
 */
import { ImageCount } from '#agent/render/message/ImageCount.tsx'
import { MessageEditor } from '#agent/render/message/own/MessageEditor.tsx'
import { OwnMessage } from '#agent/render/message/own/OwnMessage.tsx'
import { useTr } from '#i18n/locale.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostedChat } from '../HostedChat.ts'

interface Props {
  chat: HostedChat
  /** The message's. */
  id: string
  draft: string
  /**
   * With pictures the text may be left empty. The note tests `imageCount > 0` because React would
   * print a bare 0.
   */
  imageCount: number
}

/** Changes the words of a sent message, from which the chat then goes on anew. */
export function RerunEditor({ chat, id, draft, imageCount }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const isRunning = useStore(chat, ({ isRunning }) => isRunning)
  const rerun = async () => {
    const isSure = await confirm({
      title: tr('编辑消息'),
      message: `${tr('编辑后将覆盖这条消息之后的所有对话,继续?')}\n${tr('原消息里的图片会保留,回答将重新生成。')}`,
      confirmText: tr('继续'),
    })
    // Only the id is passed, so the new words must have reached the chat through
    // `writeMessageEdit` before. A no leaves editor and draft as they were.
    if (isSure) await chat.rewriting.rerunTopChatMessage(id)
  }
  return (
    <OwnMessage>
      <MessageEditor
        edit={{ text: draft, state: 'new' }}
        label={tr('编辑消息')}
        sendLabel={tr('保存并重跑')}
        note={
          imageCount > 0 && (
            <span>
              <ImageCount count={imageCount} />
              {tr('(图片保留)')}
            </span>
          )
        }
        allowEmpty={imageCount > 0}
        running={isRunning}
        later={0}
        onChange={({ text }) => chat.rewriting.writeMessageEdit(id, text)}
        onSend={() => void rerun()}
        onCancel={() => chat.rewriting.closeMessageEdit(id)}
      />
    </OwnMessage>
  )
}
