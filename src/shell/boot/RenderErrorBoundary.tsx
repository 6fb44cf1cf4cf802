import { Component, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorSourceLocation } from './errorSource.ts'
import styles from './RenderErrorBoundary.module.css'

/** Shows a reload button in place of a tree that failed to draw; it is never tried again in place. */
export class RenderErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override componentDidCatch(error: unknown) {
    console.error(`[render-failure] ${errorSourceLocation(error)}`)
  }

  override render() {
    return this.state.failed ? <FailureView /> : this.props.children
  }
}

function FailureView() {
  const tr = useTr()
  return (
    <div role="alert" className={styles.page}>
      <p>{tr('页面暂时无法显示')}</p>
      <button type="button" className={styles.reload} onClick={() => location.reload()}>
        {tr('重新加载页面')}
      </button>
    </div>
  )
}
