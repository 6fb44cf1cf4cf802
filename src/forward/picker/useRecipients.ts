import { useEffect, useState } from 'react'
import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContacts, useOrgDirectory, usePeopleNames } from '#people/contacts/useContacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ContactFields } from '#shared/names/matchContact.ts'
import { useStore } from '#ui/useStore.ts'
import { buildRecipientSections, organisationSections, type RecipientSection } from './recipients.ts'
import { steadyOrder } from './steadyOrder.ts'

export interface Recipients {
  me: string
  sections: readonly RecipientSection[]
  /** By which names people are found. */
  contactFieldsOf: (account: string) => ContactFields
  /** Why nobody is there yet. */
  status?: { kind: 'loading' } | { kind: 'failed'; reason: string; retry: () => void }
}

/** Everywhere the user can send something to, but for the conversation that it is from. */
export function useRecipients(ctl: MultiNodeController, srcConv?: string): Recipients {
  const tr = useTr()
  const locale = useLocale()
  const me = useController(ctl, accountKeyOf)
  const { chats } = useController(ctl, messagingFor)
  const { hasFailed, isLoaded, rows } = useStore(chats)
  const { bots, friends, isReady } = useContacts(ctl)
  const directory = useOrgDirectory(ctl)
  const { displayNameOf, fieldsOf } = usePeopleNames(ctl)
  const colleagues = useColleagues(ctl)
  const hosts = useAssistantHosts(ctl)
  const [isRetrying, setIsRetrying] = useState(false)
  const [inPlace] = useState(steadyOrder)
  /** Chats that begin after the list has come would move all that is below them: they are there at the next opening. */
  const [listed, setListed] = useState<ReadonlySet<string>>()
  useEffect(() => {
    void chats.refresh().then((fresh) => fresh && setListed(new Set(fresh.map(({ id }) => id))))
  }, [chats])

  const orgs = organisationSections(
    directory.orgs.map(({ id, members = [], name }) => ({
      id,
      name,
      members: members.map(({ username }) => username),
    })),
    { locale, me, nameOfUser: displayNameOf },
  )
  const avatars = new Map(rows.map((row) => [row.assistantHostId, row.assistantAvatar]))
  const sections = buildRecipientSections({
    convs: listed ? rows.filter(({ id }) => listed.has(id)) : rows,
    srcConv,
    me,
    friends: friends.map(({ username }) => username),
    orgs,
    bots: bots.map(({ name }) => name),
    agents: colleagues.rows
      .filter(({ kind }) => kind !== 'oa')
      .map(({ avatar, id, name, title }) => ({ id, name, role: title, avatar, online: true })),
    assistants: hosts.map(({ device, name, online }) => ({
      host: device,
      name: `${tr('助理')} · ${name || device}`,
      avatar: avatars.get(device),
      online,
    })),
    nameOfConv: (row) => (row.kind === 'group' ? row.title || tr('群聊') : displayNameOf(row.peer)),
    nameOfUser: displayNameOf,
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

  const retry = async () => {
    setIsRetrying(true)
    await Promise.all([chats.refresh(), contactsFor(ctl).refresh(), orgDirectoryFor(ctl).refresh()])
    setIsRetrying(false)
  }
  const status = (): Recipients['status'] => {
    const hasMembers = directory.orgs.some(({ members = [] }) => members.length > 0)
    const isEmpty = rows.length === 0 && friends.length === 0 && bots.length === 0 && !hasMembers
    const isWaiting = !(isLoaded || hasFailed) || !(isReady || hasFailed) || directory.isLoading
    if (isEmpty && (isWaiting || isRetrying)) return { kind: 'loading' }
    const isPartMissing = (hasFailed && rows.length === 0) || (directory.error !== '' && !hasMembers)
    return isPartMissing ? { kind: 'failed', reason: directory.error, retry } : undefined
  }
  return { me, sections: inPlace(sections), contactFieldsOf: fieldsOf, status: status() }
}
