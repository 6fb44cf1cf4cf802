import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { keyValue } from '#platform/keyValue.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { KeptForm } from '../../data/KeptForm.ts'
import styles from './group.module.css'
import { keepTypedOn } from './keepTypedOn.ts'
import { useGroup } from './useGroup.ts'
import { useRefusal } from './useRefusal.ts'

/** The group's name, which its owner changes in place. What was typed outlives a refusal. */
export function GroupNameRow({ title }: { title: string }) {
  const tr = useTr()
  const { group, isOwner, me } = useGroup()
  const [draft] = useState(() => new KeptForm(keyValue, me, `title ${group.conv}`))
  const [typed, setTyped] = useState<string>()
  /** What stood there when the editor opened. */
  const first = useRef('')
  const { error, tell } = useRefusal()
  const isSaving = useRef(false)
  const commit = async () => {
    if (typed === undefined || isSaving.current) return
    const name = typed.trim()
    if (!name || name === title) return cancel()
    isSaving.current = true
    const problem = await group.renameGroupChat(name)
    isSaving.current = false
    tell(problem)
    if (problem !== undefined) return
    keepTypedOn(draft, typed)
    setTyped((now) => (now === typed ? undefined : now))
  }
  const cancel = () => {
    draft.write({})
    setTyped(undefined)
  }
  if (typed === undefined) {
    const begin = () => {
      tell()
      const { base, text } = draft.read()
      first.current = text && base === title ? String(text) : title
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
          draft.write({ text, base: title })
        }}
        // A name that was left half typed isn't saved by a look at it.
        onBlur={() => (typed === first.current && !isSaving.current ? setTyped(undefined) : void commit())}
        onKeyDown={(event) => {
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
