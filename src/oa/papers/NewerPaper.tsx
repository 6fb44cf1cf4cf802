import { Notice } from '#ui/kit/Notice.tsx'
import styles from './NewerPaper.module.css'
import type { Written } from './sendOnce.ts'

/** Says that a paper has been changed meanwhile, and how it reads now. */
export const NewerPaper = ({ text, paper: { body, title } }: { text: string; paper: Written }) => (
  <Notice tone="danger">
    <div className={styles.newer}>
      <p>{text}</p>
      <strong dir="auto">{title}</strong>
      <p dir="auto" className={styles.words}>
        {body}
      </p>
    </div>
  </Notice>
)
