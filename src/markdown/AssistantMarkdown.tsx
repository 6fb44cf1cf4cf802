import { memo } from 'react'
import { unwrapAnswerJson } from '#shared/text/answerJson.ts'
import { plainFlavour, replyFlavour } from './flavours.tsx'
import { Markdown } from './Markdown.tsx'

interface Props {
  text: string
}

/** A reply of the assistant; what was drawn while it grew stays when it is finished. */
export const ReplyMarkdown = memo(function ReplyMarkdown({ text, growing }: Props & { growing: boolean }) {
  return <Markdown text={unwrapAnswerJson(text)} flavour={replyFlavour} growing={growing} />
})

export const AssistantMarkdown = ({ text }: Props) => <ReplyMarkdown text={text} growing={false} />

/** A reply in a preview: nothing in it leads anywhere. */
export const PlainAssistantMarkdown = memo(function PlainAssistantMarkdown({ text }: Props) {
  return <Markdown text={text} flavour={plainFlavour} />
})
