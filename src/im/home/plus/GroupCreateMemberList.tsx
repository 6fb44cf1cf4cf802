/*
 * Gathers friends, organisation members, AI colleagues and bots through groupCandidates, filters
 * them by the search in the creation store and draws them as rows with a checkbox. Ticks live in
 * that store as two sets of ids, agents and members, so they survive a change of search and are
 * there for the sheet that creates the group. All sections share one limit on how many rows are
 * drawn, which is meant to grow through the marker element after the last of them.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { withoutOaColleagues } from '#people/roster/colleague.ts'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { ListHead, PersonRow } from '#people/rows/PersonRow.tsx'
import { sortByNameMatch } from '#shared/names/matchRank.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { type Candidate, groupCandidates } from './groupCandidates.ts'
import styles from './plus.module.css'

/** Everybody who can be in a new group, to tick. */
export function GroupCreateMemberList() {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { creation } = messaging.groups
  const { agents, members, search } = useStore(creation)
  /** Whoever of them is left out keeps the place: a second tap mustn't meet somebody else. */
  const [chosenBefore] = useState({ agents, members })
  const contacts = useContacts(ctl)
  const { error, isLoading, orgs } = useOrgDirectory(ctl)
  const { rows } = useColleagues(ctl)
  // The candidates get the choice as it was at the first render, while the checkboxes read the
  // live sets. Say an account was ticked then and is no longer offered: it stands under the first
  // heading, and unticking it clears the box but leaves the row. This holds only as long as the
  // store replaces its sets instead of changing them in place.
  const all = groupCandidates({
    me: messaging.signIn.me,
    contacts,
    orgs,
    names: useContactNameResolver(ctl),
    colleagues: withoutOaColleagues(rows),
    colleagueNote: useColleagueNotes(ctl),
    chosen: chosenBefore,
  })
  const { count, end } = useGrowingCount(search)
  // Looks at the lists before the search is applied, so a search without a match doesn't bring up
  // the advice to add friends first.
  const isEmpty = Object.values(all).every((list) => list.length === 0)
  const sections = [
    { title: '已选', found: sortByNameMatch(all.gone, search) },
    { title: '好友 / 同企业', found: sortByNameMatch(all.people, search) },
    { title: '电子同事', found: sortByNameMatch(all.agents, search) },
    { title: '机器人', found: sortByNameMatch(all.bots, search) },
  ]
  // What remains of the row limit, used up from the first section to the last. With a count of 50,
  // 3 earlier choices and 60 people, the sections show 3, 47, 0 and 0 rows. It has to start afresh
  // at each render and relies on map going in order.
  let left = count
  return (
    <>
      {isLoading && <p className={styles.state}>{tr('正在加载组织成员…')}</p>}
      {!isLoading && error && (
        <p className={styles.state}>
          {tr('部分组织成员未能加载')}
          <Button size="small" onClick={() => void orgDirectoryFor(ctl).refreshOrgDirectory()}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {!isLoading && !error && isEmpty && contacts.isReady && (
        <p className={styles.state}>{tr('先加好友或加入企业才能拉群')}</p>
      )}
      {sections.map(({ found, title }) => {
        // A section left with no rows loses its heading too.
        const shown = found.slice(0, left)
        left -= shown.length
        return (
          shown.length > 0 && (
            <section key={title}>
              <ListHead title={tr(title)} />
              {shown.map((candidate) => {
                const { id, kind } = candidate
                // An AI colleague who is no longer offered comes with an empty name, and the row
                // and its checkbox still need a label.
                const name = candidate.name || tr('AI 同事')
                // Bots are kept in members together with people; only AI colleagues have a set of
                // their own. This choice and the toggle below must agree, or a tap would change
                // one set while the box shows the other.
                const chosen = kind === 'agent' ? agents : members
                // Called without its object, so neither method may depend on this.
                const toggle = kind === 'agent' ? creation.toggleAgent : creation.toggleMember
                return (
                  <PersonRow
                    key={id}
                    face={<CandidateFace {...candidate} name={name} />}
                    name={name}
                    note={kind === 'bot' ? tr('机器人') : candidate.note}
                    control={
                      <Checkbox
                        round
                        label={name}
                        about={candidate.note}
                        checked={chosen.has(id)}
                        onChange={() => toggle(id)}
                      />
                    }
                  />
                )
              })}
            </section>
          )
        )
      })}
      <div ref={end} />
    </>
  )
}

/**
 * The caller passes the name after its fallback has been put in, which overrides the candidate's
 * own. For a person or a bot the id serves as the username.
 */
function CandidateFace({ avatar, id, kind, name }: Candidate) {
  const { ctl } = useIm()
  if (kind === 'agent') return <AgentAvatar name={name} avatar={avatar} size={40} />
  return <ImAvatar ctl={ctl} username={id} name={name} size={40} bot={kind === 'bot'} />
}
