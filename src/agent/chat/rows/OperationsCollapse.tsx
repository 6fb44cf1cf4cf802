import { type ReactNode, useContext, useId, useState } from 'react'
import { OpsCollapseStateContext } from '#agent/render/contexts.ts'
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './OperationsCollapse.module.css'

interface Props {
  operationId: string
  count: number
  running: boolean
  children: ReactNode
}

/** Tool calls in a row, folded into one line. What it holds is built when it is first opened. */
export function OperationsCollapse({ operationId, count, running, children }: Props) {
  const tr = useTr()
  const id = useId()
  const groups = useContext(OpsCollapseStateContext)
  const isOpen = groups?.opened.has(operationId) ?? false
  const [wasOpen, setWasOpen] = useState(isOpen)
  if (isOpen && !wasOpen) setWasOpen(true)
  return (
    <div>
      <div id={id} className={styles.body} hidden={!isOpen}>
        {(isOpen || wasOpen) && children}
      </div>
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => groups?.toggle(operationId)}
      >
        {running ? <Spinner size={18} /> : <Icon name="todo" size={18} full />}
        {isOpen ? tr('收起过程') : tr('查看过程')}
        <span className={styles.count}>{counted(count, tr('个操作'))}</span>
        <Icon name="chevronDown" size={20} />
      </button>
    </div>
  )
}
