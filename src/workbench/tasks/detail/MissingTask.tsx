import { useEffect, useEffectEvent, useState } from 'react'
import { errorMessage } from '#relay/errors.ts'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { WordsLeft } from '../../discussion/WordsLeft.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'

/** Stands in the place of a task until it is there, and tells when it can't be had. */
export function MissingTask({ workbench, id }: { workbench: Workbench; id: string }) {
  const tr = useWorkbenchTr()
  const [problem, setProblem] = useState<string>()
  const read = useEffectEvent(async () => {
    const missing = tr('暂时无法查看原任务。')
    const text = await tasksOf(workbench)
      .read(id)
      .then(
        (task) => (task ? undefined : missing),
        (error: unknown) => errorMessage(error) || missing,
      )
    setProblem(text)
  })
  const [tries, setTries] = useState(0)
  useEffect(() => void read(), [tries])
  if (problem === undefined) return <ConversationSkeleton />
  return (
    <>
      <ErrorState scene="message" message={problem} onRetry={() => setTries(tries + 1)} />
      <WordsLeft workbench={workbench} id={id} />
    </>
  )
}
