import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'
import { useRefusal } from './useRefusal.ts'

/** The group's name, which its owner changes in place. What was typed outlives a refusal. */
export function GroupNameRow({ title }: { title: string }) {
  const tr = useTr()
  const { group, isOwner } = useGroup()
  const [typed, setTyped] = useState<string>()
  const { error, tell } = useRefusal()
  const isSaving = useRef(false)
  const commit = async () => {
    if (typed === undefined || isSaving.current) return
    const name = typed.trim()
    if (!name || name === title) return setTyped(undefined)
    isSaving.current = true
    const problem = await group.renameGroupChat(name)
    isSaving.current = false
    tell(problem)
    // Somebody may have typed on meanwhile.
    if (problem === undefined) setTyped((now) => (now === typed ? undefined : now))
  }
  if (typed === undefined) {
    const begin = () => {
      tell()
      setTyped(title)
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
        }}
        onBlur={() => void commit()}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') void commit()
          if (event.key !== 'Escape') return
          event.preventDefault()
          setTyped(undefined)
        }}
      />
    </div>
  )
}
