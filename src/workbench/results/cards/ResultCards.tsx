import { useStore } from '#ui/useStore.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { discussionPresenceOf } from '../detail/discussionColleagues.ts'
import { peopleOf } from '../../people/People.ts'
import { resultsOf } from '../Results.ts'
import { cardWork, type ResultsAtWork } from './cardWork.ts'
import { ResultCard } from './ResultCard.tsx'
import styles from './ResultCards.module.css'

interface Props {
  workbench: Workbench
  /** The result that is open. */
  selectedId: string | undefined
  atWork?: ResultsAtWork | undefined
  onSelect: (result: WorkbenchResult, card: HTMLElement) => void
}

const nobody: ResultsAtWork = { activeResultMap: new Map(), queuedCounts: new Map() }

/** The results side by side, each with who works on it. */
export function ResultCards({ workbench, selectedId, atWork = nobody, onSelect }: Props) {
  const tr = useWorkbenchTr()
  const results = useStore(resultsOf(workbench), (view) => view.results)
  const presence = useStore(discussionPresenceOf(workbench))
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
          work={cardWork(result, atWork, presence, members, tr)}
          onSelect={onSelect}
        />
      ))}
    </div>
  )
}
