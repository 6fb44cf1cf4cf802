import { Component, type ComponentProps, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { errorSourceLocation } from '../boot/errorSource.ts'

interface Props extends ComponentProps<typeof KeepAlivePane> {
  /** Stands under what tells that the tab can't be drawn. */
  below?: ReactNode
}

/** A tab, kept as it was left. One that can't be drawn leaves the others as they are. */
export const TabPane = ({ below, children, ...pane }: Props) => (
  <KeepAlivePane {...pane}>
    <TabBoundary below={below}>{children}</TabBoundary>
  </KeepAlivePane>
)

class TabBoundary extends Component<{ below: ReactNode; children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override componentDidCatch(error: unknown) {
    console.error(`[render-failure] ${errorSourceLocation(error)}`)
  }

  override render() {
    const { below, children } = this.props
    if (!this.state.hasFailed) return children
    return (
      <>
        <FailedTab onRetry={() => this.setState({ hasFailed: false })} />
        {below}
      </>
    )
  }
}

function FailedTab({ onRetry }: { onRetry: () => void }) {
  const tr = useTr()
  return <ErrorState scene="message" message={tr('页面暂时无法显示')} onRetry={onRetry} />
}
