import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { conversationLabel } from '#shared/im/conversations.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { openRoom } from '#ui/rooms.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { GoneResultCard, ResultShareCard } from '#workbench/results/sharing/ResultShareCard.tsx'
import { sharedResultsOf } from '#workbench/results/sharing/sharedResults.ts'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'

/** A result of some group's workbench that was passed on. Members go there; others see what the message tells. */
export function ResultCard({ share }: { share: ResultShare }) {
  const tr = useTr()
  const { chats } = useIm().messaging
  const { layers } = useVisit()
  const title = useStore(chats, () => {
    const row = chats.find(share.conv)
    return row && conversationLabel(row, tr)
  })
  if (title !== undefined) return <OwnResultCard share={share} groupName={title} />
  return (
    <ResultShareCard
      share={share}
      inGroup={false}
      onOpen={(shown) => layers.show({ kind: 'result', share: shown })}
    />
  )
}

/** Members see it as the workbench has it: whoever writes a message can put any words into it, and any name. */
function OwnResultCard({ share, groupName }: { share: ResultShare; groupName: string }) {
  const { ctl } = useIm()
  const results = useController(ctl, sharedResultsOf)
  const found = useStore(results, () => results.find(share))
  const { conv, resultId } = share
  useEffect(() => void results.read({ conv, resultId }), [results, conv, resultId])
  useRetries(!found, () => results.read(share))
  if (found === 'gone') return <GoneResultCard />
  const { createdName: _, ...claimed } = share
  return (
    <ResultShareCard
      share={{ ...(found ?? claimed), groupName }}
      inGroup
      onOpen={() => openRoom({ room: 'workbench', conv, result: resultId, title: groupName })}
    />
  )
}
