import { useTr } from '#i18n/locale.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { approverSummary } from '../../kit/approverSummary.ts'
import { fieldKindLabels } from '../form/fieldKindLabels.ts'
import styles from './designer.module.css'

/** What others have made of a kind of approval, for whoever is changing it too. */
export function NewestKind({ text, type }: { text: string; type: OaApprovalType }) {
  const tr = useTr()
  const kinds = fieldKindLabels(tr)
  return (
    <div className={styles.newest}>
      <p>{text}</p>
      <strong dir="auto">{`${type.icon} ${type.name}`.trim()}</strong>
      <p dir="auto">{type.fields.map(({ kind, label }) => `${label} (${kinds[kind]})`).join('、')}</p>
      <p dir="auto">{approverSummary(type, tr)}</p>
    </div>
  )
}
