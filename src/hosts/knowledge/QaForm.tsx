import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextArea, TextField } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { hostDrafts, stillMeant, writtenOver } from '../hostDrafts.ts'
import { NewerText } from '../NewerText.tsx'
import styles from './KnowledgeBasePage.module.css'
import type { QaField } from './KnowledgePairs.ts'
import type { KnowledgeQa } from './knowledgeRecords.ts'

interface Props {
  /** The one that is changed; without it a new one is written. */
  pair: KnowledgeQa | undefined
  /** Where it is kept until it is saved or given up. */
  draftId: string
  /** Nothing can be changed meanwhile. */
  isSaving: boolean
  /** What another device has changed since the user began to write over it. */
  newer: readonly QaField[]
  onSave: (question: string, answer: string) => void
  onCancel: () => void
}

export function QaForm({ pair, draftId, isSaving, newer, onSave, onCancel }: Props) {
  const tr = useTr()
  const kept = useStore(hostDrafts, ({ drafts }) => drafts.get(draftId)) ?? {}
  const now: Readonly<Record<string, string>> = pair ? { question: pair.question, answer: pair.answer } : {}
  /** On this visit, and what is typed now counts whatever becomes of the pair. */
  const [hasTyped, setHasTyped] = useState(false)
  const { over = '', ...words } = kept
  const written = hasTyped ? words : stillMeant(kept, now)
  const { question = '', answer = '' } = { ...now, ...written }
  /** A new one replaces nothing. */
  const keep = (texts: object, replaced: object) =>
    hostDrafts.keep(draftId, writtenOver({ ...texts, over }, pair ? { ...replaced } : {}))
  const write = (texts: object) => {
    setHasTyped(true)
    keep({ ...written, ...texts }, now)
  }
  const save = () => {
    // What is written from now on, be it on the next visit, replaces that.
    if (hostDrafts.has(draftId)) keep(written, { question, answer })
    onSave(question, answer)
  }
  return (
    <div className={styles.form}>
      {pair && newer.includes('question') && <NewerText text={pair.question} />}
      <TextField
        label={tr('问题')}
        autoFocus
        readOnly={isSaving}
        value={question}
        onChange={(question) => write({ question })}
      />
      {pair && newer.includes('answer') && <NewerText text={pair.answer} />}
      <TextArea
        label={tr('答案')}
        rows={3}
        readOnly={isSaving}
        value={answer}
        onChange={(answer) => write({ answer })}
      />
      <div className={styles.buttons}>
        <Button disabled={isSaving} onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button kind="primary" busy={isSaving} disabled={!question.trim() || !answer.trim()} onClick={save}>
          {pair ? tr('保存') : tr('添加')}
        </Button>
      </div>
    </div>
  )
}
