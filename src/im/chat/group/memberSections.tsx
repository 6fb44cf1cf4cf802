/*
 * Builds the lists from which a group's settings pick whom to add or remove.
 * `memberPickerSections` picks one of two builders by mode; both read the same sources and return
 * titled sections of ready rows, avatar included. Each row's key starts with its kind, `a:` for an
 * AI colleague, `b:` for a bot and `h:` for a person, so equal names of different kinds stay
 * apart. Adding starts from the user's contacts, organisations and colleagues and leaves out who
 * is already in; removing starts from the group's own record and the user's role in it.
 */
import type { ContactsView } from '#people/contacts/Contacts.ts'
import type { PeopleNames } from '#people/contacts/names.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import type { MemberPickSection } from '#people/picker/GroupMemberPickerPage.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { isBotContact, memberCandidates } from '#shared/im/contacts.ts'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'
import type { Translate } from '#shared/text/translate.ts'
import { type GroupAgent, groupRoleOf, type ImGroupInfo } from '../../data/groups/groupRecord.ts'

const faceSize = 40

/**
 * Both modes take the same sources, though `colleagueNote`, `colleagues` and `isUnderWay` matter
 * only for adding and `agentNote` only for removing.
 */
interface MemberSources {
  ctl: MultiNodeController
  tr: Translate
  me: string
  info: ImGroupInfo
  names: PeopleNames
  contacts: Pick<ContactsView, 'bots' | 'friends'>
  orgs: readonly OrgEntry[]
  colleagues: readonly AiColleague[]
  /** What stands below the name of one of the user's own colleagues. */
  colleagueNote: (colleague: AiColleague) => string
  /** The same for those who are in the group. */
  agentNote: (agent: GroupAgent) => string
  /** Somebody is being added just now. */
  isUnderWay: (key: string) => boolean
}

export const memberPickerSections = (mode: 'add' | 'remove', sources: MemberSources) =>
  mode === 'add' ? sectionsToAdd(sources) : sectionsToRemove(sources)

/** Whom the user can add to the group. */
function sectionsToAdd(sources: MemberSources): MemberPickSection[] {
  const { colleagueNote, colleagues, contacts, ctl, info, isUnderWay, me, names, orgs, tr } = sources
  const members = info.members.map(({ username }) => username)
  // Accounts are compared with `sameAccount` rather than by plain equality; AI colleagues are
  // matched by their exact id instead.
  const isMember = (name: string) => members.some((member) => sameAccount(member, name))
  const isInGroup = new Set(info.agents.map(({ colleagueId }) => colleagueId))
  const bots = contacts.bots.map(({ name }) => name)
  const { identities } = directoryIndex(orgs)
  const friends = contacts.friends.map(({ username }) => username)
  const sections: MemberPickSection[] = [
    {
      title: tr('AI 同事'),
      items: colleagues
        .filter(({ id, kind }) => kind !== 'oa' && !isInGroup.has(id))
        .map((colleague) => {
          // Colleagues of kind `oa` and those already in the group have been filtered out by now.
          const { avatar, id, name, title } = colleague
          return {
            key: `a:${id}`,
            name,
            sub: colleagueNote(colleague) || tr('AI同事'),
            names: [name],
            literal: [title],
            avatar: <AgentAvatar name={name} avatar={avatar} size={faceSize} />,
          }
        }),
    },
    {
      title: tr('机器人'),
      items: bots
        .filter((name) => !isMember(name))
        .map((name) => ({
          key: `b:${name}`,
          name,
          sub: tr('机器人'),
          names: [name],
          avatar: <ImAvatar ctl={ctl} username={name} name={name} size={faceSize} bot />,
        })),
    },
    {
      title: tr('好友 / 同企业'),
      items: memberCandidates(me, friends, orgs, [...members, ...bots]).map((username) => {
        // Somebody outside the directory gets an empty record, so each of these fields is
        // undefined and the texts below fall back. The organisation's name stands under the name
        // only without department, job title and `hasDouble`: with a department "Sales" that first
        // part is false, and `subtitleOf` decides, then the word for a friend.
        const { deptName, hasDouble, jobTitle, orgName, realName } =
          identities.get(normalizeAccount(username)) ?? {}
        const name = names.displayNameOf(username)
        return {
          key: `h:${username}`,
          name,
          sub: (!deptName && !jobTitle && !hasDouble && orgName) || names.subtitleOf(username) || tr('好友'),
          names: [username, name, realName],
          literal: [deptName, jobTitle, orgName],
          avatar: <ImAvatar ctl={ctl} username={username} name={name} size={faceSize} />,
        }
      }),
    },
  ]
  // Runs last and over all sections, so `isUnderWay` is asked with the prefixed key, such as `a:`
  // plus the colleague's id. A section that ends up empty is still returned with its title.
  return sections.map(({ items, title }) => ({ title, items: items.filter(({ key }) => !isUnderWay(key)) }))
}

/** Whom the user can remove from the group. */
function sectionsToRemove(sources: MemberSources): MemberPickSection[] {
  const { agentNote, contacts, ctl, info, me, names, orgs, tr } = sources
  const role = groupRoleOf(info, me)
  // Lookups in a set are exact, so names go in normalized.
  const myBots = new Set(contacts.bots.map(({ name }) => normalizeAccount(name)))
  const { identities } = directoryIndex(orgs)
  // Nobody can pick themselves. An owner may remove everyone else, an admin only those whose role
  // is `member`, so neither the owner nor another admin. For a plain member this list is empty.
  const mayGo = (member: ImGroupInfo['members'][number]) =>
    !sameAccount(member.username, me) && (role === 'owner' || (role === 'admin' && member.role === 'member'))
  return [
    {
      title: tr('群成员'),
      items: info.members.filter(mayGo).map(({ kind, username }) => {
        // Bots share one section with people here, so this one answer sets the key's prefix, the
        // line below the name and the avatar together.
        const isBot = isBotContact({ username, kind, myBots })
        const name = names.displayNameOf(username)
        const { deptName, jobTitle, realName } = identities.get(normalizeAccount(username)) ?? {}
        return {
          key: `${isBot ? 'b' : 'h'}:${username}`,
          name,
          sub: isBot ? tr('机器人') : names.subtitleOf(username),
          names: [username, name, realName],
          literal: [deptName, jobTitle],
          avatar: <ImAvatar ctl={ctl} username={username} name={name} size={faceSize} bot={isBot} />,
        }
      }),
    },
    {
      title: tr('AI 同事'),
      items: info.agents
        .filter(({ owner }) => role === 'owner' || sameAccount(owner, me))
        .map((agent) => {
          // The owner may remove any AI colleague; all others, admins included, only those they
          // brought in themselves, since `owner` must be their own account.
          const { avatar, colleagueId, name, title } = agent
          return {
            key: `a:${colleagueId}`,
            name,
            sub: agentNote(agent),
            names: [name],
            literal: [title],
            avatar: <AgentAvatar name={name} avatar={avatar} size={faceSize} />,
          }
        }),
    },
  ]
}
