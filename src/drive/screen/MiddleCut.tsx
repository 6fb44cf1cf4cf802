import styles from './MiddleCut.module.css'

const tailLetters = 4

/** A file's name, which loses letters in its middle where it is too long, so that its ending stays in sight. */
export function MiddleCut({ id, name }: { name: string; id?: string }) {
  const extension = /\.[a-z0-9]{1,8}$/i.exec(name)?.[0] ?? ''
  const stem = [...name.slice(0, name.length - extension.length)]
  const head = stem.slice(0, -tailLetters).join('')
  return (
    <span id={id} className={styles.name} title={name}>
      {/* Read out it is one word. */}
      <span className={styles.spoken}>{name}</span>
      {head && (
        <span className={styles.head} aria-hidden="true">
          {head}
        </span>
      )}
      <span className={styles.tail} aria-hidden="true">
        {name.slice(head.length)}
      </span>
    </span>
  )
}
