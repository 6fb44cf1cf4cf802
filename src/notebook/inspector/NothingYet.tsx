import styles from './inspector.module.css'

/** Says what would stand here, and how it comes to be. */
export const NothingYet = ({ title, text }: { title: string; text: string }) => (
  <div className={styles.nothing}>
    <h3>{title}</h3>
    <p>{text}</p>
  </div>
)
