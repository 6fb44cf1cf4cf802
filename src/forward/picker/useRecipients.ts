/*
 * Gathers conversations, contacts, colleagues and assistant computers through hooks and turns them
 * into the sections of a recipient picker. The sections are built anew on each render, with names
 * already translated and resolved, so a change in one of the sources shows at the next render.
 * Only the function kept in state lives on between renders, and the finished sections pass through
 * it last.
 */
import { useState } from 'react'
import { assistantLook } from '#hosts/assistants/assistantProfiles.ts'
import { assistantProfilesFor } from '#hosts/assistants/KnownAssistants.ts'
import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { groupNotes } from '#people/faces/groups/groupNotes.ts'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ContactFields } from '#shared/names/matchContact.ts'
import { useStore } from '#ui/useStore.ts'
import { buildRecipientSections, organisationSections, type RecipientSection } from './recipients.ts'
import { steadyOrder } from './steadyOrder.ts'
import { type DirectoryStatus, usePeopleDirectory } from './usePeopleDirectory.ts'

export interface Recipients {
  /**
   * The key that accountKeyOf gives for the controller; the sections are built with the same
   * value.
   */
  me: string
  sections: readonly RecipientSection[]
  /** By which names people are found. */
  contactFieldsOf: (account: string) => ContactFields
  /**
   * Passed on from usePeopleDirectory as it is; the sections are built whatever it says.
   */
  status?: DirectoryStatus | undefined
}

/** Everywhere the user can send something to, but for the conversation that it is from. */
export function useRecipients(ctl: MultiNodeController, srcConv?: string): Recipients {
  const tr = useTr()
  const locale = useLocale()
  const me = useController(ctl, accountKeyOf)
  const { people, status } = usePeopleDirectory(ctl)
  const { displayNameOf, fieldsOf, subtitleOf } = useContactNameResolver(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const colleagues = useColleagues(ctl)
  const noteOfColleague = useColleagueNotes(ctl)
  const hosts = useAssistantHosts(ctl)
  // Starts from the profiles remembered for this account, so an assistant can have its picture
  // before the relay has answered.
  const { byHost } = useStore(useController(ctl, assistantProfilesFor))
  // React calls steadyOrder itself, as the initialiser, and keeps the function that it returns.
  // Calling it in the body instead would make a new function on each render, and whatever the old
  // one held would be lost.
  const [inPlace] = useState(steadyOrder)

  const sections = buildRecipientSections({
    ...people,
    srcConv,
    me,
    orgs: organisationSections(people.orgs, { locale, me, nameOfUser: displayNameOf, subtitleOf }),
    agents: colleagues.rows
      .filter(({ kind }) => kind !== 'oa')
      .map((colleague) => {
        const { avatar, id, name } = colleague
        // A colleague counts as online whatever it is doing; the assistants below pass on their
        // real state.
        return { id, name, role: noteOfColleague(colleague), avatar, online: true }
      }),
    assistants: hosts.map(({ device, name, online }) => ({
      host: device,
      name: `${tr('助理')} · ${name || device}`,
      avatar: assistantLook(device, byHost, people.convs).avatar,
      online,
    })),
    // An empty title falls back to the general word just as a missing one does. Rows of another
    // kind take the name of their peer.
    nameOfConv: (row) => (row.kind === 'group' ? row.title || tr('群聊') : displayNameOf(row.peer)),
    nameOfUser: displayNameOf,
    subtitleOf,
    groupNotes: groupNotes(people.convs, { displayNameOf, me, orgs, tr }),
    labels: {
      recent: tr('最近会话'),
      agents: tr('AI 同事'),
      assistants: tr('我的助理'),
      friends: tr('好友'),
      bots: tr('机器人'),
      group: tr('群聊'),
      offline: tr('离线，消息将排队'),
      fileTransfer: tr('文件传输助手'),
    },
  })

  return { me, sections: inPlace(sections), contactFieldsOf: fieldsOf, status }
}
