/*
 * Draws one transcript entry in one of three forms: a divider if it has a `kind`, otherwise the
 * user's own message or the agent's words and steps. The row settles the author, `Entry` chooses
 * the form, and `dividerText` finds the words for dividers.
 */
import { memo } from 'react'
import { MessageRow } from '#agent/render/MessageRow.tsx'
import { MessageImageDeck } from '#agent/render/media/MessageImageDeck.tsx'
import { MessageMeta } from '#agent/render/message/MessageMeta.tsx'
import { DividerLine } from '#agent/render/message/Notes.tsx'
import { OwnMessage } from '#agent/render/message/own/OwnMessage.tsx'
import { UserWords } from '#agent/render/message/own/UserMessageText.tsx'
import { currentLocale, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { ClaudeMessage } from '../claudeSession.ts'
import { ClaudeStepsText } from './ClaudeStepsText.tsx'
import { isAllToolSteps } from './toolSteps.ts'

/** One entry of the transcript; it is drawn again only when it is another one. */
export const ClaudeMessageRow = memo(function ClaudeMessageRow({ message }: { message: ClaudeMessage }) {
  const tr = useTr()
  // Worked out for every entry, but a divider's row gets no author, whatever its role.
  const author = message.role === 'user' ? tr('我') : 'Claude'
  return (
    <MessageRow record={message} author={message.kind ? undefined : author}>
      <Entry message={message} />
    </MessageRow>
  )
})

function Entry({ message }: { message: ClaudeMessage }) {
  const tr = useTr()
  const { role, text, images = [], kind } = message
  // Must come before the look at the role, or a divider whose role is 'user' would be drawn as the
  // user's own message.
  if (kind) return <DividerLine>{dividerText(message, tr)}</DividerLine>
  // A message of pictures alone keeps its image deck but gets neither a text bubble nor a meta
  // line.
  const hasText = !isBlank(text)
  if (role === 'user') {
    return (
      <OwnMessage>
        <MessageImageDeck images={images} mine />
        {hasText && <UserWords words={text} locations={[]} files={[]} />}
        {hasText && <MessageMeta text={text} />}
      </OwnMessage>
    )
  }
  return (
    <>
      <MessageImageDeck images={images} />
      {hasText && (
        <ClaudeStepsText
          text={text}
          footer={!isAllToolSteps(text) && <MessageMeta text={text} aiGenerated />}
        />
      )}
    </>
  )
}

const taskTexts: Readonly<Record<string, string>> = {
  completed: '后台任务已完成',
  failed: '后台任务执行失败',
  stopped: '后台任务已停止',
}

function dividerText({ kind, text, taskStatus = '', taskLabel }: ClaudeMessage, tr: Translate) {
  if (kind === 'compaction') return tr('上下文已压缩')
  if (kind === 'interrupted') return tr('请求已中断')
  if (kind === 'run-error') return [tr('运行中断'), text].join(currentLocale() === 'en' ? ': ' : '：')
  // The own-property check keeps a status such as 'constructor' from finding something inherited;
  // an unknown or absent status gets the general wording. For example, 'failed' with the label
  // 'build' gives the translated failure text, then ' · build'.
  const told = tr((Object.hasOwn(taskTexts, taskStatus) && taskTexts[taskStatus]) || '后台任务状态已更新')
  return taskLabel ? `${told} · ${taskLabel}` : told
}
