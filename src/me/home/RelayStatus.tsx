/*
 * Shows the controller's connection status as a short translated text in a live region, so that
 * screen readers hear of changes.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import styles from './RelayStatus.module.css'

/**
 * "pending" reads the same as "online". A status without an entry falls back to the text for not
 * connected.
 */
const texts: Partial<Record<MultiNodeController['status'], string>> = {
  online: '已连接中继',
  pending: '已连接中继',
  connecting: '连接中…',
}

/** Whether the relay is reached. */
export function RelayStatus({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const status = useController(ctl, ({ status }) => status)
  return (
    <span className={styles.status} role="status" data-on={isLinked(status) || undefined}>
      {tr(texts[status] ?? '未连接')}
    </span>
  )
}
