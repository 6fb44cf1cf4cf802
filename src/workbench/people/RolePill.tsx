/*
 * Labels AI colleagues and bots with a tag, coloured for bots by the current bot colours, and
 * draws nothing for people.
 */
import type { CSSProperties } from 'react'
import { Tag } from '#ui/kit/Tag.tsx'
import type { ParticipantKind } from '../records/fields.ts'
import { useBotColors } from '../stage/useBotColors.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'

interface Props {
  kind: ParticipantKind
  /** What a colleague is called where room is short. */
  ai?: string
}

/** Tells who isn't a person. */
export function RolePill({ kind, ai }: Props) {
  const tr = useWorkbenchTr()
  const { ink, soft } = useBotColors()
  if (kind === 'human') return null
  if (kind === 'ai') return <Tag tone="ai">{ai ?? tr('AI 同事')}</Tag>
  // The wrapper makes no box of its own but still passes its custom properties down to the tag.
  // The cast is needed because CSSProperties doesn't know such names.
  const look = { display: 'contents', '--fill': soft, '--text-dim': ink } as CSSProperties
  return (
    <span style={look}>
      <Tag>{tr('机器人')}</Tag>
    </span>
  )
}
