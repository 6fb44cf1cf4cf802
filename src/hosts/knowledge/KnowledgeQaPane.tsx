/*
 * Lists the question and answer pairs of one knowledge base, with a form above them to add or
 * change one. The pairs, the form's subject and the last error live in a store from pairsOf, which
 * may be one that still has an order under way from an earlier visit. While the form is open the
 * rows are disabled, so one pair is edited at a time. A finished save or delete is passed on
 * through onChanged, while a failure stays in the store and shows as a notice.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { hostDrafts } from '../hostDrafts.ts'
import { ArmedButton } from './ArmedButton.tsx'
import styles from './KnowledgeBasePage.module.css'
import { pairsOf } from './KnowledgePairs.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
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
  // Held in state because pairsOf makes a new store whenever nothing is under way; calling it on
  // each render would lose the list and the open form.
  const [store] = useState(() => pairsOf(call, kbId, draftId))
  const { edited, error, isSaving, newer, pairs } = useStore(store)
  // What is being changed is compared with the pair as it was when that began.
  useVisiblePolling(store.load, undefined, isUsable && !(edited && pairs))
  // Prefers the loaded row to the one the form was opened with, so a save is compared with the
  // latest reading. A row that has vanished from the list falls back on the edited one, and the
  // form keeps its subject. Undefined stands for a new pair, which makes save add instead of
  // update.
  const pair = edited === 'new' ? undefined : (pairs?.find(({ id }) => id === edited?.id) ?? edited)
  const editedId = draftId(pair?.id)
  // A failed order resolves to false instead of rejecting, and the store already holds its error,
  // so there is nothing to catch here.
  const follow = async (change: Promise<boolean>) => {
    if (await change) onChanged()
  }
  return (
    <>
      {edited ? (
        <QaForm
          pair={pair}
          draftId={editedId}
          isSaving={isSaving}
          newer={newer}
          onSave={(question, answer) => void follow(store.save({ question, answer }, pair))}
          onCancel={() => {
            // Closing the form in the store doesn't touch the draft, so it has to be dropped here.
            // The id is that of the pair in this render, taken before the store forgets it.
            hostDrafts.drop(editedId)
            store.edit(undefined)
          }}
        />
      ) : (
        <Button icon="plus" wide onClick={() => store.edit('new')}>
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
              onClick={() => store.edit(pair)}
              action={
                <>
                  <IconButton
                    icon="pencil"
                    tone="dim"
                    label={tr('编辑')}
                    aria-description={pair.question}
                    disabled={edited !== undefined}
                    onClick={() => store.edit(pair)}
                  />
                  <span className={styles.delete}>
                    <ArmedButton
                      kind="plain"
                      size="small"
                      label={tr('删除')}
                      armedLabel={tr('确认')}
                      aria-description={pair.question}
                      disabled={edited !== undefined}
                      onConfirm={() => void follow(store.delete(pair))}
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
