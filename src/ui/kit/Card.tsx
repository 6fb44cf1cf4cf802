import type { ReactNode } from 'react'
import styles from './Card.module.css'

/** A surface on the page. Its rows bring their own padding; a card never holds another card. */
export const Card = ({ children }: { children: ReactNode }) => <div className={styles.card}>{children}</div>
