import { useTr } from '#i18n/locale.ts'
import { conversationLabel } from '#shared/im/conversations.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { openRoom } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import { ResultShareCard } from '#workbench/results/sharing/ResultShareCard.tsx'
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
  const inGroup = title !== undefined
  const { conv, resultId: result } = share
  return (
    <ResultShareCard
      share={share}
      inGroup={inGroup}
      onOpen={(shown) =>
        inGroup
          ? openRoom({ room: 'workbench', conv, result, title })
          : layers.show({ kind: 'result', share: shown })
      }
    />
  )
}
