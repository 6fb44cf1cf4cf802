import { useState } from 'react'
import { Glyph } from '#ui/icons/Glyph.tsx'
import styles from './ToolSteps.module.css'
import type { ToolStep } from './toolSteps.ts'

/** What the agent did between its words, a line for each. */
export const ToolSteps = ({ steps }: { steps: readonly ToolStep[] }) => (
  <div className={styles.steps}>
    {steps.map((step, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: steps only come after others
      <Step key={index} {...step} />
    ))}
  </div>
)

/** A tap shows all of a line that is too long. */
function Step({ name, detail }: ToolStep) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <button type="button" className={styles.step} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
      <Glyph char="⚙" />
      <span className={styles.name}>{name}</span>
      {detail && <code className={styles.detail}>{detail}</code>}
    </button>
  )
}
