import { Component, type ReactNode } from 'react'
import styles from './markdown.module.css'

interface Props {
  source: string
  children: ReactNode
}

interface State {
  source: string
  failed: boolean
}

/** Shows the source where it can't be drawn, so that one reply never takes the conversation down. */
export class MarkdownBoundary extends Component<Props, State> {
  override state: State = { source: this.props.source, failed: false }

  static getDerivedStateFromProps = ({ source }: Props, state: State) =>
    source === state.source ? null : { source, failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    const { source, children } = this.props
    return this.state.failed ? <p className={styles.source}>{source}</p> : children
  }
}
