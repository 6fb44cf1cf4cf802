import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { hostDrafts } from '../hostDrafts.ts'
import { useLateWord } from '../lateWord.ts'
import { ArmedButton } from './ArmedButton.tsx'
import styles from './KnowledgeBasePage.module.css'
import { KnowledgePairs } from './KnowledgePairs.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import type { KnowledgeQa } from './knowledgeRecords.ts'
import { QaForm } from './QaForm.tsx'

interface Props {
  call: KnowledgeCommand
  kbId: string
  /** The computer can be asked now. */
  isUsable: boolean
  /** Names a pair that is being written; a new one without its id. */
  draftId: (pairId?: string) => string
  onChanged: () => void
}

/** Questions with their answers. */
export function KnowledgeQaPane({ call, kbId, isUsable, draftId, onChanged }: Props) {
  const tr = useTr()
  const [store] = useState(() => new KnowledgePairs(call, kbId, draftId))
  const { pairs, error } = useStore(store)
  /** What the form is about: a pair, or a new one. */
  const [edited, setEdited] = useState<KnowledgeQa | 'new'>()
  const order = useLateWord()
  useEffect(store.enter, [store])
  useEffect(() => {
    if (isUsable) void store.load()
  }, [store, isUsable])
  const pair = edited === 'new' ? undefined : (pairs?.find(({ id }) => id === edited?.id) ?? edited)
  const editedId = draftId(pair?.id)
  /** Tells whether that was done, and a failure to whoever has left by then. */
  const follow = async (question: string, change: () => Promise<boolean>) => {
    const tell = order(question)
    const isDone = await change()
    if (isDone) onChanged()
    else tell(store.snapshot().error)
    return isDone
  }
  return (
    <>
      {edited ? (
        <QaForm
          pair={pair}
          draftId={editedId}
          onSave={async (question, answer) => {
            const sent = hostDrafts.get(editedId)
            if (!(await follow(question, () => store.save({ question, answer }, pair)))) return
            if (sent) hostDrafts.drop(editedId, sent)
            setEdited(undefined)
          }}
          onCancel={() => {
            hostDrafts.drop(editedId)
            setEdited(undefined)
          }}
        />
      ) : (
        <Button icon="plus" wide onClick={() => setEdited('new')}>
          {tr('添加问答')}
        </Button>
      )}
      {error !== undefined && <Notice tone="danger">{tr(errorMessage(error))}</Notice>}
      {!pairs && (
        <p className={styles.empty} role="status">
          <Spinner /> {tr('加载中…')}
        </p>
      )}
      {pairs && pairs.length > 0 && (
        <Card>
          {pairs.map((pair) => (
            <Row
              key={pair.id}
              title={pair.question}
              note={pair.answer}
              leads="nowhere"
              disabled={edited !== undefined}
              onClick={() => setEdited(pair)}
              action={
                <>
                  <IconButton
                    icon="pencil"
                    tone="dim"
                    label={tr('编辑')}
                    aria-description={pair.question}
                    disabled={edited !== undefined}
                    onClick={() => setEdited(pair)}
                  />
                  <span className={styles.delete}>
                    <ArmedButton
                      kind="plain"
                      size="small"
                      label={tr('删除')}
                      armedLabel={tr('确认')}
                      aria-description={pair.question}
                      disabled={edited !== undefined}
                      onConfirm={() => follow(pair.question, () => store.delete(pair.id))}
                    />
                  </span>
                </>
              }
            />
          ))}
        </Card>
      )}
      {pairs?.length === 0 && error === undefined && !edited && (
        <p className={styles.empty}>{tr('还没有问答对。制度问答、客服话术放这里,命中率最高。')}</p>
      )}
    </>
  )
}
