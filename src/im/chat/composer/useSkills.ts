/*
 * Connects the draft's text and field to the skill package menu and chooses which computer is
 * asked for packages. An assistant's host stands in the conversation row, while host and session
 * of a colleague come from the roster entry that the row points to.
 */
import { useSkillPackageMenu } from '#composer/useSkillPackageMenu.tsx'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useComposerDraft, useConv, useConversation, useVisit } from '../ChatContext.ts'

/** In a chat with an assistant or an AI colleague an "@" at the beginning offers the skill packages of its computer. */
export function useSkills(isTyping: boolean) {
  const { ctl } = useIm()
  const conv = useConv()
  const row = useConversation()
  const composer = useComposerDraft()
  const value = useStore(composer, ({ text }) => text)
  const { errored, rows, signedOut } = useColleagues(ctl)
  const colleague = rows.find(({ id }) => id === row?.colleagueId)
  // Without a matching roster entry all of these are undefined, and only an assistant can enable
  // the menu.
  const { hostId, id: colleagueId, migration, sessionId } = colleague ?? {}
  const assistant = row?.assistantHostId
  const isColleagueThere = Boolean(hostId && sessionId) && !migration && !errored && !signedOut
  // The scope key changes with the chat, the host, the session or the colleague, so packages of
  // one aren't taken for those of another.
  return useSkillPackageMenu({
    value,
    onChange: composer.write,
    inputRef: useVisit().field,
    scopeKey: JSON.stringify([conv, assistant, hostId, sessionId, colleagueId]),
    enabled: isTyping && (assistant !== undefined || isColleagueThere),
    load: () =>
      assistant === undefined
        ? ctl.skillsListPackages({ world: 'code', sessionId, colleagueId }, hostId)
        : ctl.skillsListPackages({ world: 'workspace' }, assistant),
  })
}
