/*
 * Joins the stores for results, people, discussion presence and navigation into a grid of cards.
 * `cardWork` works out for each result what its card says about ongoing work, so the cards get
 * finished values and needn't subscribe to these stores themselves.
 */
import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../../people/People.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { discussionPresenceOf } from '../detail/discussionColleagues.ts'
import { resultsOf } from '../Results.ts'
import { cardWork } from './cardWork.ts'
import { ResultCard } from './ResultCard.tsx'
import styles from './ResultCards.module.css'

/** The results side by side, each with who works on it. */
export function ResultCards({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  // The rows come in the store's order and are drawn as they are. Their ids serve as React keys,
  // so no id may occur twice.
  const results = useStore(resultsOf(workbench), (view) => view.results)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const focus = useStore(peopleOf(workbench), (view) => view.focus)
  const presence = useStore(discussionPresenceOf(workbench))
  // Undefined while no result is open, and then no card is selected.
  const selectedId = useStore(navigationOf(workbench), ({ result }) => result?.id)
  return (
    <div className={styles.grid}>
      {results.map((result) => (
        <ResultCard
          key={result.id}
          workbench={workbench}
          result={result}
          members={members}
          isSelected={result.id === selectedId}
          work={cardWork(result, focus, presence, members, tr)}
        />
      ))}
    </div>
  )
}
