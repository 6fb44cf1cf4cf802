import { Tag } from '#ui/kit/Tag.tsx'
import type { ParticipantKind } from '../records/fields.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'

/** Tells who isn't a person. */
export function RolePill({ kind }: { kind: ParticipantKind }) {
  const tr = useWorkbenchTr()
  if (kind === 'human') return null
  return kind === 'ai' ? <Tag tone="ai">{tr('AI 同事')}</Tag> : <Tag>{tr('机器人')}</Tag>
}
