/*
 * Draws the rows for AI helpers in the lists: the assistant of a computer and the AI colleagues.
 * Both build on PersonRow, mark what matches a query and open the chat on a tap, though an
 * assistant's row can be given another target.
 */
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar, AssistantAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import type { HostRow } from '#relay/socket/frames.ts'
import { matchRangesForQuery } from '#shared/names/query.ts'
import { AgentBadge } from '../chat/AgentBadge.tsx'
import { useIm } from '../Im.ts'
import { useAssistantLook } from '../people/useAssistantLook.ts'
import { Highlighted } from './search/Highlighted.tsx'

interface AssistantProps {
  host: HostRow
  note?: string
  /** Marked in the name. */
  query?: string
  /** Leads to it; without that a tap opens the chat with it. */
  onOpen?: () => void
}

/** The assistant of a computer. */
export function AssistantRow({ host: { device, name }, note, onOpen, query = '' }: AssistantProps) {
  const tr = useTr()
  const { places } = useIm()
  const { avatar } = useAssistantLook(device)
  // A computer without a name, or with an empty one, goes by its device. The query is matched
  // against this whole title, the translated prefix included, so that the ranges fit the text they
  // mark.
  const title = `${tr('助理')} · ${name || device}`
  return (
    <PersonRow
      face={<AssistantAvatar name={title} avatar={avatar} size={40} />}
      name={<Highlighted text={title} ranges={matchRangesForQuery(title, query)} />}
      tags={<AgentBadge assistant />}
      note={note}
      onClick={onOpen ?? (() => places.openAssistantChat(device))}
    />
  )
}

/**
 * Unlike the assistant's row, this one finds its note itself and marks the query there too, so a
 * colleague found by the note shows why.
 */
export function ColleagueRow({ colleague, query = '' }: { colleague: AiColleague; query?: string }) {
  const { ctl, places } = useIm()
  const { avatar, id, name } = colleague
  // The hook returns a function, which is then called with the colleague.
  const note = useColleagueNotes(ctl)(colleague)
  return (
    <PersonRow
      face={<AgentAvatar name={name} avatar={avatar} size={40} />}
      name={<Highlighted text={name} ranges={matchRangesForQuery(name, query)} />}
      tags={<AgentBadge />}
      note={note && <Highlighted text={note} ranges={matchRangesForQuery(note, query)} />}
      onClick={() => places.openColleagueChat(id)}
    />
  )
}
