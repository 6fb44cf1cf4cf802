import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { agentAccount } from '#shared/im/conversationIds.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { DueTimeSheet } from '#ui/wheels/DueTimeSheet.tsx'
import { dueLabel } from '#ui/wheels/dates.ts'
import type { GroupTodos } from '../../data/groups/GroupTodos.ts'
import { useIm } from '../../Im.ts'
import { type TodoDraft, todoDraftOf } from './TodoDraft.ts'
import styles from './TodoSheet.module.css'
import { useGroup } from './useGroup.ts'
import { useReminded } from './useReminded.ts'

/**
 * Six entries still show no search field, seven do.
 */
const searchedFrom = 6

/** Adds something to do, if wanted with a reminder. */
export function TodoForm({ todos }: { todos: GroupTodos }) {
  const tr = useTr()
  const { forms, signIn } = useIm().messaging
  const today = useToday()
  const nameOf = useReminded()
  const draft = todoDraftOf(todos, forms, signIn.me)
  const { due, isAdding, isPast, remind, repeat, text } = useStore(draft)
  const { forMembers } = useGroup()
  const gone = useGone(remind)
  const dueTime = useOver()
  const isDueOpen = useStore(dueTime, ({ now }) => now !== undefined)
  const [isReminding, setIsReminding] = useState(false)
  // While the time sheet is open, going back closes that sheet and leaves the form.
  useBackHandlerWhen(isDueOpen, () => {
    dueTime.clear()
    return true
  })
  // draft.add takes the text from its own snapshot, so a text that forMembers has changed must be
  // written to the draft first. The reminder list folds after a success alone; with a past time or
  // a failed request it stays open for another try.
  const add = async () => {
    const told = forMembers(text)
    if (told !== text) draft.write(told)
    if (await draft.add()) setIsReminding(false)
  }
  // Reminders and repeat show only with a due time, and clearing that time clears both in the
  // draft. Somebody gone opens the reminder list even when it is folded, as that is where they are
  // unticked. The draft's empty repeat is 'never' among the segments and is turned back on change.
  return (
    <div className={styles.form}>
      <TextField
        label={tr('加一条待办…')}
        labelHidden
        placeholder={tr('加一条待办…')}
        value={text}
        onChange={draft.write}
        onKeyDown={({ key, nativeEvent }) => {
          // The button's busy and disabled states don't hold back the keyboard, so Enter checks
          // for a blank text and a running add itself. An Enter that belongs to composing a
          // character sends nothing.
          if (key === 'Enter' && !isComposingKey(nativeEvent) && !isBlank(text) && !isAdding) void add()
        }}
      />
      <div className={styles.options}>
        <Chip icon="clock" onClick={() => dueTime.open(true)}>
          {due ? dueLabel(due, tr, today) : tr('到期提醒')}
        </Chip>
        {due && (
          <>
            <IconButton icon="close" size={14} label={tr('清除到期')} onClick={() => draft.dueAt('')} />
            <Chip chevron aria-expanded={isReminding} onClick={() => setIsReminding(!isReminding)}>
              <span className={styles.names}>
                {remind.length ? remind.map((key) => `@${nameOf(key)}`).join(' ') : tr('到点 @ 谁(可以不选)')}
              </span>
            </Chip>
          </>
        )}
      </div>
      {isPast && <Notice tone="danger">{tr('到期时间已经过去，请重新选择')}</Notice>}
      {gone.length > 0 && (
        <Notice tone="danger">
          {fillPlaceholders(tr('{names} 已不在这个群，请取消勾选'), { names: gone.map(nameOf).join('、') })}
        </Notice>
      )}
      {due && (isReminding || gone.length > 0) && <Reminded draft={draft} gone={gone} />}
      {due && (
        <Segments
          label={tr('不重复')}
          value={repeat || 'never'}
          onChange={(next) => draft.repeat(next === 'never' ? '' : next)}
          options={[
            { value: 'never', label: tr('不重复') },
            { value: 'daily', label: tr('每天') },
            { value: 'weekly', label: tr('每周') },
            { value: 'monthly', label: tr('每月') },
          ]}
        />
      )}
      <Button
        kind="primary"
        size="tall"
        wide
        busy={isAdding}
        disabled={isBlank(text)}
        onClick={() => void add()}
      >
        {tr('添加')}
      </Button>
      <Opened over={dueTime}>
        {(_, close) => <DueTimeSheet value={due} onPick={draft.dueAt} onClose={close} />}
      </Opened>
    </div>
  )
}

/** Whoever was to be reminded and has left the group since. */
function useGone(remind: readonly string[]) {
  const { info } = useGroup()
  // Before the group's info is there nobody counts as gone, or everybody would be reported as
  // having left.
  if (!info) return []
  // Agents are entered by their account, the form in which reminders hold them. With demo, lin and
  // yuan here, reminders for lin and ann leave ann.
  const here = new Set([
    ...info.members.map(({ username }) => normalizeAccount(username)),
    ...info.agents.map(({ colleagueId }) => normalizeAccount(agentAccount(colleagueId))),
  ])
  // Names are normalized for the comparison alone; the keys come back as the draft has them, so
  // toggle can find them.
  return remind.filter((key) => !here.has(normalizeAccount(key)))
}

/** Whom the reminder mentions. */
function Reminded({ draft, gone }: { draft: TodoDraft; gone: readonly string[] }) {
  const tr = useTr()
  const nameOf = useReminded()
  const { ctl, messaging } = useIm()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const { info } = useGroup()
  const { remind } = useStore(draft)
  const search = useSearchBox()
  const people = (info?.members ?? []).map(({ username }) => {
    const name = distinctNameOf(username)
    const isMe = sameAccount(username, messaging.signIn.me)
    return { key: username, label: isMe ? `${name} (${tr('我')})` : name }
  })
  const agents = (info?.agents ?? []).map(({ colleagueId }) => {
    const key = agentAccount(colleagueId)
    return { key, label: `${nameOf(key)} · ${tr('AI同事')}` }
  })
  // Whoever is gone comes first. None of them appears a second time below, since useGone leaves
  // out everybody who is here.
  const all = [...gone.map((key) => ({ key, label: nameOf(key) })), ...people, ...agents]
  const sought = search.applied.toLowerCase()
  // The key is searched along with the label, so an account name finds somebody who is shown under
  // another name.
  const found = all.filter(({ key, label }) =>
    [key, label].some((name) => name.toLowerCase().includes(sought)),
  )
  // The search field depends on the number of all entries, not of those found, so it doesn't
  // vanish while a search narrows the list.
  return (
    <div className={styles.reminded}>
      {all.length > searchedFrom && <SearchField {...search.inputProps} placeholder={tr('搜名字…')} />}
      {found.map(({ key, label }) => (
        <Checkbox key={key} checked={remind.includes(key)} onChange={() => draft.toggle(key)}>
          {label}
        </Checkbox>
      ))}
    </div>
  )
}
