import { memo } from 'react'
import { unwrapAnswerJson } from '#shared/text/answerJson.ts'
import { plainFlavour, replyFlavour } from './flavours.tsx'
import { Markdown } from './Markdown.tsx'

interface Props {
  text: string
}

/** A finished reply of the assistant. */
export const AssistantMarkdown = memo(function AssistantMarkdown({ text }: Props) {
  return <Markdown text={unwrapAnswerJson(text)} flavour={replyFlavour} />
})

/** A reply that is still being written. What is finished of it stays as it is. */
export const StreamingMarkdown = ({ text }: Props) => <Markdown text={text} flavour={replyFlavour} growing />

/** A reply in a preview: nothing in it leads anywhere. */
export const PlainAssistantMarkdown = memo(function PlainAssistantMarkdown({ text }: Props) {
  return <Markdown text={unwrapAnswerJson(text)} flavour={plainFlavour} />
})
