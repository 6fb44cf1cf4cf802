/*
 * Lets the user edit a session's title and sends the cleaned form of it through onSave. Each
 * keystroke is checked anew, and the result feeds both the note under the field and the decision
 * in save. The sheet may be closed while a save is running: the save goes on, and its outcome is
 * then told by a toast, with a failed name handed to onRefused.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import {
  checkSessionTitle,
  sessionTitleInputMax,
  sessionTitleLength,
  sessionTitleMaxGraphemes,
} from '#shared/hosts/sessionTitles.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './SessionRenameSheet.module.css'

interface Props {
  title: string
  /** What the user wanted to call it the last time. */
  refused?: string | undefined
  /** The name of the computer that has the conversation. */
  where?: string
  /** The message of its error is shown. */
  onSave: (title: string) => Promise<unknown>
  /** The name wasn't taken, and nobody sees it in the sheet any more. */
  onRefused?: (title: string) => void
  onClose: Close
}

export function SessionRenameSheet({ title, refused, where, onSave, onRefused, onClose }: Props) {
  const tr = useTr()
  const field = useRef<HTMLInputElement>(null)
  // A ref and not state, because save reads it after an await, when the values of its own render
  // may be outdated.
  const isClosed = useRef(false)
  const [text, setText] = useState(refused ?? title)
  const [isSaving, setIsSaving] = useState(false)
  const [triedEmpty, setTriedEmpty] = useState(false)
  const [error, setError] = useState('')

  useEffect(() => {
    // Needed when the effect runs again on the same component, as in React's strict mode: the
    // cleanup has left true behind, and a save would then take the open sheet for closed.
    isClosed.current = false
    field.current?.focus()
    field.current?.select()
    return () => {
      isClosed.current = true
    }
  }, [])

  const check = checkSessionTitle(text)
  const length = sessionTitleLength(text)
  // Too long is told while typing, for instance 61 characters give "1 over". Empty is told only
  // after a try to save, so that clearing the field to type a new name doesn't complain.
  const note = check.ok
    ? ''
    : check.reason === 'too-long'
      ? fillPlaceholders(tr('名称最多 {max} 个字，现在多了 {over}'), {
          max: check.max,
          over: check.length - check.max,
        })
      : triedEmpty && tr('名称不能为空')

  async function save() {
    // The field is only read-only during a save, so Enter still gets here and would send the name
    // twice.
    if (isSaving) return
    if (!check.ok) {
      if (check.reason === 'empty') setTriedEmpty(true)
      field.current?.focus()
      return
    }
    // Both sides are compared in cleaned form, so a change of mere spacing closes the sheet
    // without a request. An old title that fails the check itself never counts as the same.
    const current = checkSessionTitle(title)
    if (current.ok && current.title === check.title) return onClose()
    setIsSaving(true)
    setError('')
    try {
      await onSave(check.title)
      if (isClosed.current) showToast(fillPlaceholders(tr('已改名为「{title}」'), { title: check.title }))
      else onClose()
    } catch (failure) {
      const reason = tr(errorMessage(failure) || '改名失败')
      // Nobody can read the field any more, so the name is passed on for the next opening and the
      // reason goes to a toast.
      if (isClosed.current) {
        onRefused?.(check.title)
        showToast(fillPlaceholders(tr('改名没成功：{reason}'), { reason }))
      } else setError(reason)
    }
    setIsSaving(false)
  }

  const saveOnEnter = (event: KeyboardEvent) => {
    // An Enter that only confirms a word in an input method must not save the half-typed name.
    if (event.key !== 'Enter' || isComposingKey(event.nativeEvent)) return
    event.preventDefault()
    void save()
  }

  return (
    <Sheet
      title={tr('重命名对话')}
      close={onClose}
      actions={
        <>
          <Button size="tall" onClick={onClose}>
            {tr(isSaving ? '关闭' : '取消')}
          </Button>
          <Button size="tall" kind="primary" busy={isSaving} onClick={() => void save()}>
            {tr(isSaving ? '正在保存…' : '保存')}
          </Button>
        </>
      }
    >
      <p className={styles.about}>
        {where && `${fillPlaceholders(tr('在「{device}」上'), { device: where })} · `}
        {tr('改过的名字不会再被自动起名覆盖')}
      </p>
      <TextField
        ref={field}
        label={tr('对话名称')}
        labelHidden
        placeholder={tr('给这条对话起个好认的名字')}
        maxLength={sessionTitleInputMax}
        enterKeyHint="done"
        readOnly={isSaving}
        value={text}
        onChange={(next) => {
          setText(next)
          // The last failure was about the earlier text.
          setError('')
        }}
        onKeyDown={saveOnEnter}
        error={note || error || undefined}
        after={
          <span className={styles.count} data-over={length > sessionTitleMaxGraphemes || undefined}>
            {length}/{sessionTitleMaxGraphemes}
          </span>
        }
      />
    </Sheet>
  )
}
