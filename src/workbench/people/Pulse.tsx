import styles from './Pulse.module.css'

/** Something goes on here and now; words beside it say what. */
export const Pulse = () => <i className={styles.pulse} aria-hidden="true" />
