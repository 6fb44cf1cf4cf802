/*
 * Lists a group's people and then its AI agents in one searchable page, with the buttons that this
 * user is allowed to press. GroupMemberList filters both kinds and gives every row its place,
 * which the rows put into React keys so that their buttons are rebuilt when the row moves.
 * MemberRow and AgentRow gather what PersonRow shows; MemberActions decides on the buttons for
 * people. Changes run through ActionButton, which stays busy while the group's method is under
 * way, and the lists change when useGroup yields new info.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { writeOn } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { ListHead, PersonRow } from '#people/rows/PersonRow.tsx'
import { sameAccount } from '#shared/account/names.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button, type ButtonProps } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import type { GroupAgent, GroupMember } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import { useVisit } from '../ChatContext.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import { useOpenPerson } from '../page/useOpenPerson.ts'
import { mention } from '../rows/appendToDraft.ts'
import { roleLabels, useIsBot } from './GroupMemberGrid.tsx'
import styles from './group.module.css'
import { useAgentNotes } from './useAgentNotes.ts'
import { useGroup } from './useGroup.ts'

/** Everybody in the group, with what its user may do about them. */
export function GroupMemberList({ onBack }: ChatPageProps<'members'>) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const { info } = useGroup()
  const { rows: colleagues } = useColleagues(ctl)
  const search = useSearchBox()
  // Query and names are both lowercased before they are compared. An empty query is contained in
  // every name, so it filters nobody out.
  const query = search.applied.toLowerCase()
  // Until the group's info is there, both lists are empty and the counts read 0.
  const { agents = [], members = [] } = info ?? {}
  // A person is found by account name or by display name; an agent, below, by its name alone. The
  // headings keep showing the full counts while a search narrows the rows.
  const people = members.filter(({ username }) =>
    [username, displayNameOf(username)].some((name) => name.toLowerCase().includes(query)),
  )
  const found = agents.filter(({ name }) => name.toLowerCase().includes(query))
  const noteOf = useAgentNotes()
  // Only people are cut to count. While some are still held back, the end marker stands in place
  // of the agents' section: with 120 matches and a count of 50 there are 50 rows, the marker and
  // no agents. The agents follow once the last person is shown, so the two sections can't mix.
  const { count, end } = useGrowingCount(query)
  return (
    <ChatSubpage title={`${tr('群成员')} · ${members.length + agents.length}`} onBack={onBack}>
      <div className={styles.list}>
        <SearchField {...search.inputProps} placeholder={tr('搜索成员 / 同事')} />
        <ListHead title={tr('群成员')} count={members.length} />
        {people.slice(0, count).map((member, place) => (
          <MemberRow key={member.username} member={member} place={place} />
        ))}
        {people.length > count ? (
          <div ref={end} />
        ) : (
          <>
            <ListHead title={tr('AI同事')} count={agents.length} />
            {agents.length === 0 && colleagues.length === 0 && (
              <p className={styles.none}>{tr('还没有 AI 同事')}</p>
            )}
            {found.map((agent, place) => (
              <AgentRow
                key={agent.colleagueId}
                agent={agent}
                note={noteOf(agent)}
                place={people.length + place}
              />
            ))}
          </>
        )}
      </div>
    </ChatSubpage>
  )
}

interface Placed {
  /** Which row of the list it is. */
  place: number
}

/**
 * One component for each member, because the hooks for opening a person, naming them and
 * confirming a transfer belong to a single row.
 */
function MemberRow({ member, place }: Placed & { member: GroupMember }) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { displayNameOf, subtitleOf } = useContactNameResolver(ctl)
  const isBot = useIsBot()(member)
  const { role, username } = member
  const open = useOpenPerson(username)
  const name = displayNameOf(username)
  // Bots get an empty position, which drops both the note under the name and the brackets in the
  // transfer question.
  const position = isBot ? '' : subtitleOf(username)
  const isMe = sameAccount(username, messaging.signIn.me)
  const { group } = useGroup()
  const confirm = useConfirm()
  // The promise lasts from the question to the end of the transfer, so the button that awaits it
  // is busy for both. A declined question ends it without a change. For a person called Lin with
  // the position Sales, the question names "Lin (Sales)".
  const transfer = async () => {
    const message = `${tr('把群主转让给')} ${name}${position && ` (${position})`}?`
    if (await confirm({ message, confirmText: tr('转让') })) await group.transfer(username)
  }
  // The user's own row has no actions. For others the key joins place and role, as in "3 member":
  // when the row moves up or the role changes, the buttons are mounted anew and RowActions' ref
  // runs again for the new element.
  const look = {
    face: <ImAvatar ctl={ctl} username={username} name={name} size={40} bot={isBot} />,
    name: isMe ? `${name} (${tr('我')})` : name,
    tags: (
      <>
        {role !== 'member' && <Tag>{tr(roleLabels[role])}</Tag>}
        {isBot && <Tag>{tr('机器人')}</Tag>}
        {!isBot && role === 'member' && <Tag tone="bare">{tr('人类')}</Tag>}
      </>
    ),
    note: position && <span className={styles.position}>{position}</span>,
    actions: !isMe && <MemberActions key={`${place} ${role}`} member={member} onTransfer={transfer} />,
  }
  // Without a handler the row is rendered with no onClick property at all, rather than with an
  // undefined one.
  return open ? <PersonRow {...look} onClick={open} /> : <PersonRow {...look} />
}

interface ActionsProps {
  member: GroupMember
  onTransfer: () => Promise<void>
}

/**
 * The owner may change roles, transfer the group and remove members. Somebody else with mayEdit
 * may remove plain members but gets no button for an admin or the owner. The caller has already
 * left out the user's own row.
 */
function MemberActions({ member: { role, username }, onTransfer }: ActionsProps) {
  const tr = useTr()
  const { group, isOwner, mayEdit } = useGroup()
  const isAdmin = role === 'admin'
  // Gaining or losing ownership changes which buttons stand here, so the key remounts them even
  // though the row hasn't moved.
  return (
    <RowActions key={String(isOwner)}>
      {isOwner && (
        <>
          <ActionButton act={() => group.setRole(username, isAdmin ? 'member' : 'admin')}>
            {tr(isAdmin ? '撤管' : '设管')}
          </ActionButton>
          <ActionButton act={onTransfer}>{tr('转让')}</ActionButton>
        </>
      )}
      {(isOwner || (mayEdit && role === 'member')) && (
        <ActionButton kind="danger" act={() => group.kick(username)}>
          {tr('移出')}
        </ActionButton>
      )}
    </RowActions>
  )
}

/** Whoever moves up as a row goes takes no tap that was meant for that one: a new place needs a new `key`. */
const RowActions = ({ children }: { children: ReactNode }) => (
  <span ref={ignoreEarlyTaps} className={styles.actions}>
    {children}
  </span>
)

/** Turns until its change has been made or refused. */
function ActionButton({
  act,
  ...look
}: Pick<ButtonProps, 'children' | 'kind'> & { act: () => Promise<unknown> }) {
  // The busy state belongs to one button: while a removal runs, the row's other buttons don't show
  // as busy.
  const [isBusy, setIsBusy] = useState(false)
  const press = async () => {
    setIsBusy(true)
    await act()
    setIsBusy(false)
  }
  return <Button {...look} size="small" busy={isBusy} onClick={() => void press()} />
}

/**
 * The place goes on counting after the people found, so the first agent after 12 people has place
 * 12. An agent can be removed by the group's owner or by the agent's own owner.
 */
function AgentRow({ agent, note, place }: Placed & { agent: GroupAgent; note: string }) {
  const tr = useTr()
  const visit = useVisit()
  const { group, isOwner, me } = useGroup()
  const { avatar, colleagueId, currentModelLabel, name, owner } = agent
  // The mention is put into the draft and the thread is shown before the field is touched.
  // flushSync makes React commit those updates to the DOM at once; without it the ref read
  // afterwards could still reflect the screen as it was before the thread appeared.
  const goOnWriting = () => {
    flushSync(() => {
      mention(visit, name)
      visit.showThread()
    })
    // Read the ref here and not earlier, since the commit just above may have changed what it
    // points to.
    writeOn(visit.field.current)
  }
  return (
    <PersonRow
      face={<AgentAvatar name={name} avatar={avatar} size={40} />}
      name={name}
      tags={<AgentBadge assistant={colleagueId.startsWith('assistant:')} model={currentModelLabel} />}
      note={note}
      actions={
        <RowActions key={place}>
          <Button size="small" aria-label={`@${name}`} onClick={goOnWriting}>
            @
          </Button>
          {(isOwner || sameAccount(owner, me)) && (
            <ActionButton kind="danger" act={() => group.removeAgent(colleagueId)}>
              {tr('移出')}
            </ActionButton>
          )}
        </RowActions>
      }
      onClick={() => visit.layers.show({ kind: 'colleague', colleagueId })}
    />
  )
}
