import styles from './calls.module.css'

export interface CallLine {
  /** Empty when nobody is known to have said it. */
  who: string
  text: string
}

interface Props {
  lines: readonly CallLine[]
  /** Of a long line the beginning is enough. */
  folded?: boolean
}

/** What was said in a call, the speakers in a column of their own. */
export const CallLines = ({ lines, folded }: Props) => (
  <div className={styles.lines} data-folded={folded || undefined}>
    {lines.map(({ who, text }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: what was said stays as it is
      <p key={index}>
        {who && <b>{who}</b>}
        <span>{text}</span>
      </p>
    ))}
  </div>
)
