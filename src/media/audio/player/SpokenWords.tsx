import styles from './sound.module.css'

interface Props {
  id: string
  open: boolean
  text: string
}

/** What was said in a recording, folded away until someone wants to read it. */
export const SpokenWords = ({ id, open, text }: Props) => (
  <div id={id} className={styles.words} data-open={open || undefined} aria-hidden={!open} inert={!open}>
    <p>{text}</p>
  </div>
)
