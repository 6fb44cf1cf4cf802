/*
 * Watches what is typed in a group chat and opens a picker of people when an "@" asks for one.
 * `edited` finds the mention and keeps it in state, and the menu searches the roster from there.
 * Picking and closing both end in `write`, which changes the draft, removes the menu and puts the
 * caret back. `people` gives callers the roster without the menu.
 */
import { useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { type ComposerField, getComposerSelection, setComposerCaret } from '#composer/composerText.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { MentionPickerSheet } from '#people/picker/MentionPickerSheet.tsx'
import { activeMentionQuery, applyMentionCompletion, type MentionQuery } from '#shared/im/atMenus.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { Person } from '#shared/im/mentions.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useComposer, useConv, useVisit } from '../ChatContext.ts'
import { mentionable, mentionRoster } from './mentionPeople.ts'

/** An "@" in a group asks who is meant. */
export function useMentions() {
  const { ctl, messaging } = useIm()
  const visit = useVisit()
  const conv = useConv()
  const composer = useComposer()
  const names = usePeopleNames(ctl)
  const [mention, setMention] = useState<MentionQuery>()
  const isGroup = isGroupChat(conv)

  /** What the user has typed, in place of the text before. */
  const edited = (before: string, text: string, field: ComposerField) => {
    // A text without a mention leaves the state alone, so typing by itself doesn't close the menu;
    // `write` does.
    const found = isGroup ? activeMentionQuery(before, text, getComposerSelection(field).end) : undefined
    if (found) setMention(found)
  }
  /** Everybody whom a message may mention, once the group is known. */
  const people = async (): Promise<readonly Person[]> => {
    if (!isGroup) return []
    const group = messaging.groups.of(conv)
    // Whoever is known already can be meant without waiting for the relay.
    const loading = group.loadRoster()
    // Waits only if nothing is known of the group; otherwise the load goes on behind the answer.
    // If the info is still missing after the wait, the list is empty.
    if (!group.snapshot().info) await loading
    const { info } = group.snapshot()
    return info ? mentionable(mentionRoster(info, names)) : []
  }
  const write = (text: string, caret: number) => {
    // The new text has to be rendered before the caret is set, or the caret would be placed in the
    // old text.
    flushSync(() => {
      composer.write(text)
      setMention(undefined)
    })
    const { current: field } = visit.field
    field?.focus({ preventScroll: true })
    if (field) setComposerCaret(field, caret)
  }
  const menu = mention && (
    <MentionMenu
      conv={conv}
      typed={mention.query}
      onPick={(name) => {
        const { text } = composer.snapshot()
        // If the completion finds nothing to replace, the present text is written back with the
        // caret at its end, which still closes the menu.
        const done = applyMentionCompletion(text, mention, name)
        write(done?.text ?? text, done?.caret ?? text.length)
      }}
      onClose={(searched) => {
        // What was typed in the sheet was meant for the message, as far as its writer knows.
        const { text } = composer.snapshot()
        const start = text.slice(0, mention.start + 1) + searched
        write(start + text.slice(mention.end), start.length)
      }}
    />
  )
  return { edited, menu, people }
}

interface Props {
  conv: string
  /** Behind the "@". */
  typed: string
  onPick: (name: string) => void
  onClose: (searched: string) => void
}

function MentionMenu({ conv, typed, onPick, onClose }: Props) {
  const { ctl, messaging } = useIm()
  const names = usePeopleNames(ctl)
  const group = messaging.groups.of(conv)
  const { hasFailed, info, isLoading } = useStore(group)
  // `typed` is only the first value; from then on the sheet's own field decides.
  const [query, setQuery] = useState(typed)
  // The input is looked for inside the element that has the focus, so nothing happens if the sheet
  // hasn't taken the focus by then.
  useLayoutEffect(() => {
    void group.loadRoster()
    // Whoever goes on typing goes on searching.
    document.activeElement?.querySelector('input')?.focus({ preventScroll: true })
  }, [group])
  return (
    <MentionPickerSheet
      ctl={ctl}
      roster={info && mentionRoster(info, names, query)}
      me={messaging.signIn.me}
      query={query}
      onQueryChange={setQuery}
      nameOf={names.displayNameOf}
      subtitleOf={({ colleagueId, username }) =>
        username === null
          ? info?.agents.find((agent) => agent.colleagueId === colleagueId)?.title
          : names.subtitleOf(username)
      }
      loading={isLoading}
      error={hasFailed && !info}
      onRetry={() => void group.loadGroupInfo()}
      onPick={onPick}
      onClose={() => onClose(query)}
    />
  )
}
