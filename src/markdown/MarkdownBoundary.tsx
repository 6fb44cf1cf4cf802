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

  /** What can't be drawn can't be with more text either. */
  static getDerivedStateFromProps = ({ source }: Props, { failed, source: before }: State) =>
    source === before ? null : { source, failed: failed && source.startsWith(before) }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    const { source, children } = this.props
    return this.state.failed ? <p className={styles.source}>{source}</p> : children
  }
}
