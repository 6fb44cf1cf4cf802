/*
 * Renames a knowledge base, switches its semantic matching and deletes it, and shows how far the
 * embedding has come. Each of these orders goes through one function, which adds the library's id,
 * disables the ordering controls meanwhile and then either runs the follow-up or keeps the error.
 * Name and switch are compared with the library from the props, so a change shows only after the
 * parent has loaded again. The embedding status is asked for separately, and repeatedly only while
 * work is left.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { ArmedButton } from './ArmedButton.tsx'
import styles from './KnowledgeBasePage.module.css'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type EmbedStatus, type KnowledgeLibrary, readEmbedStatus } from './knowledgeRecords.ts'
import { longestLibraryName } from './NewLibrary.tsx'

interface Props {
  call: KnowledgeCommand
  library: KnowledgeLibrary
  onChanged: () => void
  onDeleted: () => void
}

export function KnowledgeBaseSettings({ call, library, onChanged, onDeleted }: Props) {
  const tr = useTr()
  const { id, semantic } = library
  // Taken from the library once, so a reload can't overwrite what is being typed.
  const [name, setName] = useState(library.name)
  // Kept together with the record it arose on. If a rename to B reports a failure but the reload
  // brings the name B, the two records differ and the error disappears.
  const [failed, setFailed] = useState<{ library: KnowledgeLibrary; error: string }>()
  /** Once the library has changed it may have been done all the same. */
  const error = failed && sameJson(failed.library, library) ? failed.error : undefined
  const [isBusy, setBusy] = useState(false)
  const begin = useLateWord()
  const embedding = useEmbedding(call, id, semantic)
  const order = async (method: string, params: object, onDone: () => void) => {
    setBusy(true)
    const tell = begin(library.name)
    try {
      await call(method, { id, ...params })
      setFailed(undefined)
      onDone()
    } catch (error) {
      setFailed({ library, error: errorMessage(error) })
      tell(error)
      // What was done without a word, or by somebody else before, shows in the computer's list.
      onChanged()
    }
    // Reached after a failed call too, because the catch doesn't throw again; otherwise the
    // controls would stay disabled.
    setBusy(false)
  }
  return (
    <>
      {error !== undefined && <Notice tone="danger">{tr(error)}</Notice>}
      <div className={styles.line}>
        <TextField
          label={tr('知识库名字')}
          labelHidden
          maxLength={longestLibraryName}
          value={name}
          onChange={setName}
        />
        <Button
          size="tall"
          disabled={isBusy || !name.trim() || name.trim() === library.name}
          onClick={() => void order('kb.rename', { name }, onChanged)}
        >
          {tr('改名')}
        </Button>
      </div>
      <Card>
        <Row
          title={tr('语义增强')}
          note={embedding ? <EmbeddingStatus {...embedding} /> : tr('生成向量,按语义匹配;词法检索始终保底')}
          control={
            <Switch
              checked={semantic}
              disabled={isBusy}
              onChange={(on) => void order('kb.semantic', { on }, onChanged)}
            />
          }
        />
      </Card>
      <ArmedButton
        wide
        label={tr('删除知识库')}
        armedLabel={tr('再点一次确认删除(文档、问答对与索引全部清除)')}
        disabled={isBusy}
        onConfirm={() => void order('kb.delete', {}, onDeleted)}
      />
    </>
  )
}

const askAgainMs = 3000
/**
 * With 40 of 100 done this holds even if nothing is running just now; with 100 of 100 it holds
 * only while running. An error or a missing configuration ends it whatever the counts.
 */
const isUnderWay = ({ configured, error, running, done, total }: EmbedStatus) =>
  configured && !error && (running || done < total)

/** How far the computer is with finding meanings; nothing while it doesn't or can't say. */
function useEmbedding(call: KnowledgeCommand, id: string, semantic: boolean) {
  const [status, setStatus] = useState<EmbedStatus>()
  useEffect(() => {
    if (!semantic) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isWanted = true
    // The next question is timed only after an answer, so a slow computer never has two from the
    // same effect. A failed call clears the status and ends the asking until the effect runs
    // again.
    const ask = async () => {
      const found = await call('kb.embedStatus', { id }).then(readEmbedStatus, () => undefined)
      // Clearing the timer can't recall a question already sent. Its late answer would show the
      // status of the former library and start a timer that nobody clears.
      if (!isWanted) return
      setStatus(found)
      if (found && isUnderWay(found)) timer = setTimeout(ask, askAgainMs)
    }
    void ask()
    return () => {
      isWanted = false
      clearTimeout(timer)
      setStatus(undefined)
    }
  }, [call, id, semantic])
  return status
}

function EmbeddingStatus(status: EmbedStatus) {
  const tr = useTr()
  const { configured, error, done, total } = status
  // This and the error come before the progress check, which is false for both and would lead to
  // the text that says the vectors are ready.
  if (!configured) return tr('未生成:那台电脑还没登录官方账号(词法检索照常)')
  if (error) return `${tr('向量生成失败(词法检索照常)')}：${tr(error)}`
  return isUnderWay(status)
    ? fillPlaceholders(tr('向量生成中 {a}/{b}…'), { a: done, b: total })
    : fillPlaceholders(tr('向量已就绪({n} 条),检索已带语义匹配'), { n: done })
}
