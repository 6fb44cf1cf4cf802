/*
 * Takes the name of a new knowledge base and hands it to onCreate, which resolves to undefined on
 * success and to the reason otherwise. While that runs the field is read-only and another submit
 * is ignored.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import styles from './KnowledgeBasePage.module.css'

/**
 * Shared with the field for renaming in the settings, so a change here applies to both.
 */
export const longestLibraryName = 24

/** Asks for the name of a new knowledge base. The answer to it says why there is none. */
export function NewLibrary({ onCreate }: { onCreate: (name: string) => Promise<string | undefined> }) {
  const tr = useTr()
  const order = useLateWord()
  const [name, setName] = useState('')
  const [isCreating, setCreating] = useState(false)
  const create = async () => {
    if (isCreating || !name.trim()) return
    setCreating(true)
    const tell = order(name)
    // The name goes out as typed: trimming above only rules out blank input, and the store's
    // create trims for itself.
    const failure = await onCreate(name)
    if (failure !== undefined) tell(failure)
    setCreating(false)
  }
  return (
    <form
      className={styles.line}
      onSubmit={(event) => {
        event.preventDefault()
        void create()
      }}
    >
      <TextField
        label={tr('知识库名字')}
        labelHidden
        placeholder={tr('知识库名字')}
        autoFocus
        maxLength={longestLibraryName}
        readOnly={isCreating}
        value={name}
        onChange={setName}
      />
      <Button type="submit" kind="primary" size="tall" busy={isCreating} disabled={!name.trim()}>
        {tr('建')}
      </Button>
    </form>
  )
}
