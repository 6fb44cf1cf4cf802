/*
 * Joins the roster, the known computers and the last messages into the rows that the directory
 * draws. Hosts and colleagues come from the shared controller, while one LastWords store supplies
 * texts by colleague key. It is asked again when talks move on, and followed anew only when the
 * sessions, the online computers or the account change. Each render then derives the rows from
 * what these sources hold at that moment.
 */
import { useEffect, useState } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { areHostsKnown, hostBadge, hostPresence } from '#people/roster/hostPresence.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import { repeated } from '#shared/text/repeated.ts'
import { useStore } from '#ui/useStore.ts'
import { LastWords } from './LastWords.ts'
import type { DirectoryRow } from './sections.ts'

/** Computers on which colleagues can work, those in the cloud among them. */
export function useColleagueHosts(ctl: MultiNodeController): readonly HostRow[] {
  const hosts = useHosts(ctl)
  const clouds = useController(ctl, ({ moduleHosts }) => moduleHosts)
  // A module host counts only when its cloudColleagues is exactly 1; the others are left out of
  // place labels and of the online list below.
  return [...hosts, ...clouds.filter(({ cloudColleagues }) => cloudColleagues === 1)]
}

/** The user's colleagues, with where they are and what they said last. `cloudHosts` are all there are, once known. */
export function useDirectory(ctl: MultiNodeController, cloudHosts?: readonly string[]) {
  const tr = useTr()
  const hosts = useColleagueHosts(ctl)
  const account = useController(ctl, knownAccount)
  const areKnown = useController(ctl, areHostsKnown)
  const isOnline = useController(ctl, ({ status }) => isLinked(status))
  const { rows: all, ...roster } = useColleagues(ctl)
  // Filtered before anything else, so that rows of kind 'oa' neither get asked about nor count as
  // a second bearer of a name.
  const colleagues = all.filter(({ kind }) => kind !== 'oa')
  // The initializer runs once per mount, so the store keeps its texts across renders.
  const [words] = useState(() => new LastWords(ctl, systemClock))
  const { kept, told } = useStore(words)
  const online = hosts.filter((host) => host.online).map(({ device }) => device)
  // The arrays are new on every render. As strings they compare by content, so the effects below
  // rest while nothing has changed.
  const sessions = JSON.stringify([colleagues.map(words.keyOf), online])
  // Contains the sessions too: a new lastActiveAt asks again without restarting the follow effect.
  const talks = JSON.stringify([sessions, colleagues.map(({ lastActiveAt }) => lastActiveAt)])
  useEffect(() => void words.ask(colleagues, online), [words, talks])
  useEffect(() => words.follow(colleagues, online, account), [words, account, sessions])

  const shared = repeated(colleagues.map(({ name }) => name))
  const rows = colleagues.map((colleague): DirectoryRow => {
    const key = words.keyOf(colleague)
    const badge = hostBadge(colleague.hostId, hosts, tr, cloudHosts)
    const presence = hostPresence(badge, areKnown)
    const [own, copy] = [told.get(key), kept.get(key)]
    // With own at 100 and a copy at 120 the copy's text wins; at equal times, or when the copy has
    // no text, own stays. Without either, the title stands in.
    const isCopyNewer = copy?.text && (!own || copy.at > own.at)
    const said = (isCopyNewer ? copy.text : own?.text) || colleague.title
    return {
      colleague,
      place: badge.label,
      // A phone without a network can't tell whether a computer is on.
      presence: presence === 'offline' && !isOnline ? 'unknown' : presence,
      activeAt: Math.max(colleague.lastActiveAt ?? 0, copy?.at ?? 0),
      // Only the computer tells colleagues of one name apart.
      line: shared.has(colleague.name) ? `${badge.label} · ${said}` : said,
    }
  })
  return { ...roster, hosts, rows }
}
