/*
 * Lets the user pick who joins or leaves a group, one page serving both modes. Contacts, the
 * organization directory, colleagues and the group's info are gathered into sources, from which
 * memberPickerSections makes the lists. The page reports the chosen keys, and choiceOf turns them
 * back into targets for the group's methods. Adding closes the pages and goes on in the
 * background; removing waits, and reports the keys that failed.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { GroupMemberPickerPage } from '#people/picker/GroupMemberPickerPage.tsx'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { useStore } from '#ui/useStore.ts'
import type { MemberTarget } from '../../data/groups/MemberAdditions.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { memberPickerSections } from './memberSections.tsx'
import { useAgentNotes } from './useAgentNotes.ts'
import { useGroup } from './useGroup.ts'

/** Chooses people, bots and AI colleagues to add to the group, or to remove from it. */
export function MemberPicker({ page, onBack }: ChatPageProps<'memberPicker'>) {
  const { mode } = page
  const { pages } = useVisit()
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const conv = useConv()
  const { info, me } = useGroup()
  const { groups } = messaging
  const { rows: colleagues, reload } = useColleagues(ctl)
  const colleagueNote = useColleagueNotes(ctl)
  const agentNote = useAgentNotes()
  const directory = useOrgDirectory(ctl)
  const contacts = useContacts(ctl)
  const names = useContactNameResolver(ctl)
  // Called for the subscription alone: the component renders again when an addition starts or
  // ends, so that isUnderWay below is asked anew.
  useStore(groups.additions)
  const refreshDirectory = () => void orgDirectoryFor(ctl).refreshOrgDirectory()
  // Only adding needs fresh lists of outsiders, so removing skips the loads. The three start side
  // by side, and none holds the page up.
  useEffect(() => {
    if (mode !== 'add') return
    void contactsFor(ctl).loadContacts()
    refreshDirectory()
    void reload()
  }, [mode])
  // This return has to stay below the hooks, which React requires to run in the same order on
  // every render.
  if (!info) return null
  const sources = {
    ctl,
    tr,
    me,
    info,
    names,
    contacts,
    orgs: directory.orgs,
    colleagues,
    colleagueNote,
    agentNote,
    isUnderWay: (key: string) => groups.additions.isUnderWay(conv, key),
  }
  const sections = memberPickerSections(mode, sources)
  // Keys carry a two-character prefix, and "a:" marks a colleague: "a:7" finds the colleague with
  // the id 7. If the item has meanwhile left the sections, the key without its prefix, here "7",
  // serves as the name.
  const choiceOf = (key: string): MemberTarget => {
    const name = sections.flatMap(({ items }) => items).find((item) => item.key === key)?.name ?? key.slice(2)
    const colleague = colleagues.find(({ id }) => key === `a:${id}`)
    // People and bots need no more than key and name. A colleague also takes along an agent
    // record, built from the loaded row with an empty avatar where there is none.
    if (!colleague) return { key, name }
    const { avatar = '', id, title } = colleague
    return { key, name, agent: { colleagueId: id, name, title, avatar, owner: me } }
  }
  // The result lists the keys that failed. Adding returns an empty list at once, as its outcome
  // isn't known yet; removing closes its page only if nothing failed, so the user stays with the
  // rest.
  const confirm = async (keys: readonly string[]) => {
    const choices = keys.map(choiceOf)
    if (mode === 'add') {
      // The notices of the chat tell how it goes.
      pages.closeAll()
      void groups.additions.startMemberAdd(conv, choices)
      return []
    }
    const failed = await groups.removePickedMembers(conv, choices)
    if (!failed.length) pages.close(page)
    return failed
  }
  const title = tr(mode === 'add' ? '添加成员' : '移出成员')
  return (
    <ChatDetailPage title={title}>
      <GroupMemberPickerPage
        title={title}
        confirmLabel={tr(mode === 'add' ? '完成' : '移出')}
        danger={mode === 'remove'}
        sections={sections}
        notice={
          mode === 'add' &&
          (directory.isLoading ? (
            <Notice>{tr('正在加载组织成员…')}</Notice>
          ) : (
            directory.error && (
              <Notice tone="warning">
                {tr('部分组织成员未能加载')}
                <Button size="small" onClick={refreshDirectory}>
                  {tr('重试')}
                </Button>
              </Notice>
            )
          ))
        }
        onCancel={onBack}
        onConfirm={confirm}
      />
    </ChatDetailPage>
  )
}
