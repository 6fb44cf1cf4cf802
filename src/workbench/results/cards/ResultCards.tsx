import { useStore } from '#ui/useStore.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import type { Workbench } from '../../Workbench.ts'
import { peopleOf } from '../detail/groupPeople.ts'
import { resultsOf } from '../Results.ts'
import { cardWork } from './cardWork.ts'
import { ResultCard } from './ResultCard.tsx'
import styles from './ResultCards.module.css'

interface Props {
  workbench: Workbench
  /** The result that is open. */
  selectedId: string | undefined
  onSelect: (result: WorkbenchResult, card: HTMLElement) => void
}

/** The results side by side, each with who works on it. */
export function ResultCards({ workbench, selectedId, onSelect }: Props) {
  const results = useStore(resultsOf(workbench), (view) => view.results)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  return (
    <div className={styles.grid}>
      {results.map((result) => (
        <ResultCard
          key={result.id}
          workbench={workbench}
          result={result}
          members={members}
          isSelected={result.id === selectedId}
          work={cardWork(result.createdBy, [], [])}
          receivingLabel=""
          queuedCount={0}
          onSelect={onSelect}
        />
      ))}
    </div>
  )
}
