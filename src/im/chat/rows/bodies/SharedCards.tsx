import { useTr } from '#i18n/locale.ts'
import { conversationLabel } from '#shared/im/conversations.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { hasRoom, openRoom } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import { ResultShareCard } from '#workbench/results/sharing/ResultShareCard.tsx'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'
import styles from './bodies.module.css'

/** A result of some group's workbench that was passed on. Members go there; others see what the message tells. */
export function ResultCard({ share }: { share: ResultShare }) {
  const tr = useTr()
  const { chats } = useIm().messaging
  const { layers } = useVisit()
  const title = useStore(chats, () => {
    const row = chats.find(share.conv)
    return row && conversationLabel(row)
  })
  const inGroup = title !== undefined && hasRoom('workbench')
  const { conv, resultId: result } = share
  return (
    <ResultShareCard
      share={share}
      inGroup={inGroup}
      onOpen={(shown) =>
        inGroup
          ? openRoom({ room: 'workbench', conv, result, title: tr(title) })
          : layers.show({ kind: 'result', share: shown })
      }
    />
  )
}

export function MiniAppCard({ title }: { title: string | undefined }) {
  const tr = useTr()
  return <SharedCard kind={tr('小程序')} title={title} lines={[]} />
}

interface Props {
  kind: string
  title: string | undefined
  lines: readonly (string | undefined)[]
}

const SharedCard = ({ kind, title = kind, lines }: Props) => (
  <div className={styles.card}>
    {title !== kind && <span className={styles.dim}>{kind}</span>}
    <b dir="auto">{title}</b>
    {lines.map((line) => line && line !== title && <span key={line}>{line}</span>)}
  </div>
)
