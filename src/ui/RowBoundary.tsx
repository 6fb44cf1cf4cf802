import { Component, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './RowBoundary.module.css'

interface Props {
  /** What the row draws. Another record is tried anew. */
  record: unknown
  children: ReactNode
}

interface State {
  record: unknown
  failed: boolean
}

/** Around one row of a list: a record that can't be drawn never takes down more than its own row. */
export class RowBoundary extends Component<Props, State> {
  override state: State = { record: this.props.record, failed: false }

  static getDerivedStateFromProps = ({ record }: Props, state: State) =>
    record === state.record ? null : { record, failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    return this.state.failed ? <FailedRow /> : this.props.children
  }
}

function FailedRow() {
  const tr = useTr()
  return <p className={styles.failed}>{tr('这条内容暂时无法显示')}</p>
}
