import styles from './PhaseBar.module.css'

interface Props {
  label: string
  phases: readonly string[]
  /** Place of the one that is under way. */
  current: number
}

const stateAt = (at: number, current: number) =>
  at < current ? 'done' : at === current ? 'current' : 'upcoming'

/** How far a piece of work has got. */
export const PhaseBar = ({ label, phases, current }: Props) => (
  <ol className={styles.phases} aria-label={label}>
    {phases.map((phase, at) => (
      <li key={phase} data-state={stateAt(at, current)} aria-current={at === current ? 'step' : undefined}>
        {phase}
      </li>
    ))}
  </ol>
)
