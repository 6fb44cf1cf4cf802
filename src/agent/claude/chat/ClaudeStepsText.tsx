import type { ReactNode } from 'react'
import { AssistantReplyBubble } from '#agent/render/message/AssistantReplyBubble.tsx'
import { ToolSteps } from './ToolSteps.tsx'
import { stepsAndTexts } from './toolSteps.ts'

interface Props {
  text: string
  /** Its end is still being written. */
  streaming?: boolean
  /** Stands under the last words. */
  footer?: ReactNode
}

/** What the agent said, with the steps that it took in between. */
export function ClaudeStepsText({ text, streaming = false, footer }: Props) {
  const parts = stepsAndTexts(text)
  return (
    <>
      {parts.map((part, index) => {
        const key = index
        if (typeof part !== 'string') return <ToolSteps key={key} steps={part} />
        const isLast = index === parts.length - 1
        return (
          <AssistantReplyBubble
            key={key}
            text={part}
            streaming={streaming && isLast}
            showLinkCards={!streaming}
            footer={isLast && footer}
          />
        )
      })}
      {Array.isArray(parts.at(-1)) && footer}
    </>
  )
}
