/*
 * Shows the group's name as a row and turns it into a text field when the owner taps it. The typed
 * text lives both in state, which decides whether the editor is open, and in the messaging forms,
 * from which a later opening restores it. Enter or leaving the field commits, Escape cancels, and
 * a refused name keeps the editor open with its error.
 */
import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { filledText } from '#shared/records.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { isFieldLeft } from '#ui/isFieldLeft.ts'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useIm } from '../../Im.ts'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'
import { useRefusal } from './useRefusal.ts'

/** The group's name, which its owner changes in place. What was typed outlives a refusal. */
export function GroupNameRow({ title }: { title: string }) {
  const tr = useTr()
  const { forms } = useIm().messaging
  const { forMembers, group, isOwner } = useGroup()
  // The key contains the conversation, so a half-typed name comes back only in the group it was
  // meant for.
  const form = `title ${group.conv}`
  const [typed, setTyped] = useState<string>()
  /** What stood there when the editor opened. */
  const first = useRef('')
  const { error, tell } = useRefusal()
  // A ref, because Enter and the blur may both call commit before a new render; the second must
  // see at once that saving has begun.
  const isSaving = useRef(false)
  const commit = async () => {
    if (typed === undefined || isSaving.current) return
    const name = typed.trim()
    // An empty or unchanged name counts as a cancel, which also drops the kept text.
    if (!name || name === title) return cancel()
    isSaving.current = true
    const problem = await group.renameGroupChat(forMembers(name))
    isSaving.current = false
    tell(problem)
    // A problem leaves both the field and the kept text as they are.
    if (problem !== undefined) return
    // More may have been typed meanwhile.
    if (forms.get(form)?.text === typed) forms.drop(form)
    // Here typed is the text that was sent. If "Tea" was sent and the field says "Team" by now,
    // the editor stays open with "Team".
    setTyped((now) => (now === typed ? undefined : now))
  }
  const cancel = () => {
    forms.drop(form)
    setTyped(undefined)
  }
  if (typed === undefined) {
    const begin = () => {
      tell()
      first.current = filledText(forms.get(form)?.text) ?? title
      setTyped(first.current)
    }
    const look = { title: tr('群聊名称'), value: title || tr('群聊'), short: true }
    return isOwner ? <Row {...look} onClick={begin} /> : <Row {...look} />
  }
  return (
    <div className={styles.editor}>
      <TextField
        label={tr('群聊名称')}
        placeholder={tr('群名')}
        autoFocus
        value={typed}
        error={error}
        onChange={(text) => {
          tell()
          setTyped(text)
          forms.keep(form, { text })
        }}
        // A name that was left half typed isn't saved by a look at it.
        onBlur={(event) => {
          if (!isFieldLeft(event)) return
          if (typed === first.current && !isSaving.current) setTyped(undefined)
          else void commit()
        }}
        onKeyDown={(event) => {
          // An Enter or Escape that belongs to an input method must neither save the name nor
          // discard it.
          if (isComposingKey(event.nativeEvent)) return
          if (event.key === 'Enter') void commit()
          if (event.key !== 'Escape') return
          event.preventDefault()
          cancel()
        }}
      />
    </div>
  )
}
