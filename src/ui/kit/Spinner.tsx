import styles from './Spinner.module.css'

/** A turning ring; what is being waited for stands beside it as text. */
export const Spinner = ({ size = 14 }: { size?: number }) => (
  <span className={styles.spinner} style={{ width: size, height: size }} aria-hidden="true" />
)
