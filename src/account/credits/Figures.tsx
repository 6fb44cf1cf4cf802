import type { ReactNode } from 'react'
import styles from './Figures.module.css'

/** The one big figure of a page; what stands in `small` beside it is its unit. */
export const TotalFigure = ({ label, children }: { label: ReactNode; children: ReactNode }) => (
  <dl className={styles.total}>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </dl>
)

/** Up to three figures that explain it, on the same card. */
export const SmallFigures = ({
  figures,
}: {
  figures: readonly (readonly [label: string, value: string])[]
}) => (
  <dl className={styles.figures}>
    {figures.map(([label, value]) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
)
