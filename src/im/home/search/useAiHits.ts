import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { withoutOaColleagues } from '#people/roster/colleague.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { matchesNameQuery } from '#shared/names/matchRank.ts'
import { useIm } from '../../Im.ts'

/** The user's assistants and AI colleagues that answer a search; all of them while nothing is searched. */
export function useAiHits(query: string) {
  const tr = useTr()
  const { ctl } = useIm()
  const hosts = useAssistantHosts(ctl).filter(({ device, name }) =>
    matchesNameQuery({ name: `${tr('助理')} ${name} ${device}` }, query),
  )
  const colleagues = withoutOaColleagues(useColleagues(ctl).rows).filter(({ name, title }) =>
    matchesNameQuery({ name, title }, query),
  )
  return { hosts, colleagues }
}
