import styles from './ComputeStackArt.module.css'

const heights = [0, 10, 20, 30]

/** One to four boards of computers, one on the other; the top one has a chip on it. */
export const ComputeStackArt = ({ boards }: { boards: number }) => (
  <svg className={styles.boards} width="64" height="70" viewBox="0 0 64 70" aria-hidden="true">
    {heights.slice(0, boards).map((height, at) => {
      const isTop = at === boards - 1
      return (
        <g key={height} transform={`translate(0 ${-height})`} data-top={isTop || undefined}>
          <path d="M4 51v5l28 12 28-12v-5z" />
          <path d="m32 39 28 12-28 12L4 51z" />
          {isTop && <path className={styles.chip} d="m32 46 11.7 5L32 56l-11.7-5z" />}
        </g>
      )
    })}
  </svg>
)
