/*
 * Reads a task by its id when mounted and shows a skeleton until the answer is in. A failed read
 * gives an error with a retry, and an empty answer says that the task is gone; both also show what
 * `WordsLeft` has for that id.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { errorMessage } from '#relay/errors.ts'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { WordsLeft } from '../../discussion/WordsLeft.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'

/** Stands in the place of a task until it is there, and tells when it can't be had. */
export function MissingTask({ workbench, id }: { workbench: Workbench; id: string }) {
  const tr = useWorkbenchTr()
  /** Without a problem the task is gone. */
  const [answer, setAnswer] = useState<{ problem?: string }>()
  const read = useEffectEvent(async () => {
    // A task that is found yields `undefined`, which keeps the skeleton up; `{}` means gone, and
    // an object with `problem` means that the read failed.
    const missing = await tasksOf(workbench)
      .read(id)
      .then(
        (task) => (task ? undefined : {}),
        (error: unknown) => ({ problem: errorMessage(error) || tr('暂时无法查看原任务。') }),
      )
    setAnswer(missing)
  })
  // Raising this number, say from 0 to 1, is what runs the effect again. The old error stays in
  // view until the new answer replaces it.
  const [tries, setTries] = useState(0)
  useEffect(() => void read(), [tries])
  if (!answer) return <ConversationSkeleton />
  return (
    <>
      {answer.problem ? (
        <ErrorState scene="message" message={answer.problem} onRetry={() => setTries(tries + 1)} />
      ) : (
        <EmptyState scene="message" text={tr('这项任务已删除或不可见')} />
      )}
      <WordsLeft workbench={workbench} id={id} />
    </>
  )
}
