import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { MentionPickerSheet } from '#people/picker/MentionPickerSheet.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { activeMentionQuery, applyMentionCompletion, type MentionQuery } from '#shared/im/atMenus.ts'
import { hasTouchKeyboard } from '#ui/keyboard/touchKeyboard.ts'
import { useStore } from '#ui/useStore.ts'
import { type ComposerField, setComposerCaret } from '../composerText.ts'
import { type MentionGroup, mentionRoster } from './mentionPeople.ts'

/** Those who can be mentioned, as far as they are known by now. */
interface MentionPeople {
  subscribe: (listener: () => void) => () => void
  snapshot: () => { info: MentionGroup | undefined; isLoading: boolean; hasFailed: boolean }
  /** Loads them, unless that was done a moment ago. */
  loadRoster: () => Promise<unknown>
  loadGroupInfo: () => Promise<unknown>
}

/** With real keys one types on through the sheet: that is a search, and meant for the message. */
const typesOn = () => !hasTouchKeyboard()

interface Options {
  ctl: MultiNodeController
  /** The user's own account. */
  me: string
  /** None where nobody can be mentioned. */
  people: MentionPeople | undefined
  /** What is being written, and the field in which that happens. */
  draft: { snapshot: () => { text: string }; write: (text: string) => void }
  field: RefObject<ComposerField | null>
}

/** An "@" that is typed asks who is meant. */
export function useMentions({ ctl, draft, field, me, people }: Options) {
  const [mention, setMention] = useState<MentionQuery>()

  /** What the user has typed, in place of the text before. */
  const edited = (before: string, text: string, { end }: { end: number }) => {
    const found = people && activeMentionQuery(before, text, end)
    if (found) setMention(found)
  }
  const write = (text: string, caret: number) => {
    flushSync(() => {
      draft.write(text)
      setMention(undefined)
    })
    field.current?.focus({ preventScroll: true })
    if (field.current) setComposerCaret(field.current, caret)
  }
  const menu = mention && people && (
    <MentionMenu
      ctl={ctl}
      me={me}
      people={people}
      typed={mention.query}
      onPick={(name) => {
        const { text } = draft.snapshot()
        const done = applyMentionCompletion(text, mention, name)
        write(done?.text ?? text, done?.caret ?? text.length)
      }}
      onClose={(searched) => {
        const { text } = draft.snapshot()
        const start = text.slice(0, mention.start + 1) + (typesOn() ? searched : mention.query)
        write(start + text.slice(mention.end), start.length)
      }}
    />
  )
  return { edited, menu }
}

interface Props {
  ctl: MultiNodeController
  me: string
  people: MentionPeople
  /** Behind the "@". */
  typed: string
  onPick: (name: string) => void
  onClose: (searched: string) => void
}

function MentionMenu({ ctl, me, people, typed, onPick, onClose }: Props) {
  const names = useContactNameResolver(ctl)
  const { hasFailed, info, isLoading } = useStore(people)
  const [query, setQuery] = useState(typed)
  useLayoutEffect(() => {
    void people.loadRoster()
    if (typesOn()) document.activeElement?.querySelector('input')?.focus({ preventScroll: true })
  }, [people])
  return (
    <MentionPickerSheet
      ctl={ctl}
      roster={info && mentionRoster(info, names, query)}
      me={me}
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
      onRetry={() => void people.loadGroupInfo()}
      onPick={onPick}
      onClose={() => onClose(query)}
    />
  )
}
