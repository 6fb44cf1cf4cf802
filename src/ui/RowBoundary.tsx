import { Component, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './RowBoundary.module.css'

interface Props {
  /** What the row draws. Another record is tried anew. */
  record: unknown
  /** Stands in its place when it can't be drawn. */
  fallback?: ReactNode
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
    const { fallback = <FailedRow />, children } = this.props
    return this.state.failed ? fallback : children
  }
}

function FailedRow() {
  const tr = useTr()
  return <p className={styles.failed}>{tr('这条内容暂时无法显示')}</p>
}
