import type { ReactNode } from 'react'
import { PhoneAppLabelsContext } from '#remote/phone/PhoneAppLabelsContext.ts'
import { appLabelsOf, parsePhoneSteps } from '#shared/hosts/phoneSteps.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

type Labels = readonly (readonly [string, string])[]

const labelsIn = (details: readonly unknown[]): Labels => [
  ...appLabelsOf(details.flatMap((details) => parsePhoneSteps(details)?.steps ?? [])),
]

const storedLabels = (messages: readonly SessionMessage[]) =>
  labelsIn(
    messages.flatMap(({ content }) =>
      content.flatMap((part) => (part.type === 'tool_result' ? [part.details] : [])),
    ),
  )

/** As text, which stays the same while a run says nothing new of any app. */
const liveLabels = (live: LiveRun | undefined) =>
  JSON.stringify(
    labelsIn(live?.blocks.flatMap((block) => (block.kind === 'tool' ? [block.tool.details] : [])) ?? []),
  )

/** Gives the steps of a conversation about a phone the names of its apps, which only some of them tell. */
export function PhoneAppLabels({ chat, children }: { chat: ConversationCoordinator; children: ReactNode }) {
  const messages = useStore(chat.transcript, (view) => view.messages)
  const live = useStore(chat.run, (view) => liveLabels(view.live))
  const labels = new Map([...storedLabels(messages), ...(JSON.parse(live) as Labels)])
  return <PhoneAppLabelsContext value={labels}>{children}</PhoneAppLabelsContext>
}
