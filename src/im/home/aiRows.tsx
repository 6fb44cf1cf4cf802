import { useTr } from '#i18n/locale.ts'
import { AgentAvatar, AssistantAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import type { HostRow } from '#relay/socket/frames.ts'
import { matchRangesForQuery } from '#shared/names/query.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import { Highlighted } from './search/Highlighted.tsx'

interface AssistantProps {
  host: HostRow
  note?: string
  /** Marked in the name. */
  query?: string
}

/** The assistant of a computer; a tap opens the chat with it. */
export function AssistantRow({ host: { device, name }, note, query = '' }: AssistantProps) {
  const tr = useTr()
  const { messaging, places } = useIm()
  const avatar = useStore(
    messaging.chats,
    ({ rows }) => rows.find(({ assistantHostId }) => assistantHostId === device)?.assistantAvatar,
  )
  const title = `${tr('助理')} · ${name || device}`
  return (
    <PersonRow
      face={<AssistantAvatar name={title} avatar={avatar} size={40} />}
      name={<Highlighted text={title} ranges={matchRangesForQuery(title, query)} />}
      tags={<Tag tone="ai">{tr('AI助理')}</Tag>}
      note={note}
      onClick={() => places.openAssistantChat(device)}
    />
  )
}

export function ColleagueRow({ colleague, query = '' }: { colleague: AiColleague; query?: string }) {
  const tr = useTr()
  const { places } = useIm()
  const { avatar, id, name, title } = colleague
  return (
    <PersonRow
      face={<AgentAvatar name={name} avatar={avatar} size={40} />}
      name={<Highlighted text={name} ranges={matchRangesForQuery(name, query)} />}
      tags={<Tag tone="ai">{tr('AI同事')}</Tag>}
      note={title && <Highlighted text={title} ranges={matchRangesForQuery(title, query)} />}
      onClick={() => places.openColleagueChat(id)}
    />
  )
}
