import { useTr } from '#i18n/locale.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import styles from './bodies.module.css'

/** A result of some group's workbench that was passed on. */
export function ResultCard({ share }: { share: ResultShare }) {
  const tr = useTr()
  const { attachment, createdName, groupName, title } = share
  const origin = [createdName, groupName].filter(Boolean).join(' · ')
  return <SharedCard kind={tr('工作台成果')} title={title} lines={[attachment?.name, origin]} />
}

export function MiniAppCard({ title }: { title: string | undefined }) {
  const tr = useTr()
  return <SharedCard kind={tr('小程序')} title={title} lines={[]} />
}

interface Props {
  kind: string
  title: string | undefined
  lines: readonly (string | undefined)[]
}

const SharedCard = ({ kind, title = kind, lines }: Props) => (
  <div className={styles.card}>
    {title !== kind && <span className={styles.dim}>{kind}</span>}
    <b dir="auto">{title}</b>
    {lines.map((line) => line && line !== title && <span key={line}>{line}</span>)}
  </div>
)
