/*
 * Catches what is thrown while the picker is drawn and puts a sheet in its place that can retry or
 * close. isSettled decides between two outcomes: before a result the sheet is shown, after one
 * nothing is drawn and the layer is closed. The presence of `detail` in the state marks the
 * failure, and a retry clears it.
 */
import { Component, Fragment, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { LibraryTrouble } from './PickerBody.tsx'
import { PickerFrame } from './PickerFrame.tsx'
import { PickerHeader } from './PickerHeader.tsx'

interface Props {
  /** Whether the picker has handed over its result. */
  isSettled: () => boolean
  onClose: () => void
  children: ReactNode
}

interface State {
  /** Rises with each retry, which begins with a fresh picker. */
  attempt: number
  detail?: string
}

/** A picker that can't be drawn says so and can be tried again. */
export class PickerErrorBoundary extends Component<Props, State> {
  override state: State = { attempt: 0 }

  /**
   * An empty message falls back to the error's name, then to ''. Even '' counts as failed, since
   * render compares with undefined.
   */
  static getDerivedStateFromError = (error: unknown): Partial<State> => ({
    detail: errorMessage(error) || (error instanceof Error ? error.name : ''),
  })

  override componentDidCatch() {
    // The failed picker is unmounted, and with it the timer that would have called onGone, so the
    // layer has to be closed from here.
    if (this.props.isSettled()) this.props.onClose()
  }

  override render() {
    const { attempt, detail } = this.state
    const { isSettled, onClose, children } = this.props
    if (detail === undefined) return <Fragment key={attempt}>{children}</Fragment>
    if (isSettled()) return null
    return (
      <PickerErrorSheet
        detail={detail}
        onClose={onClose}
        onRetry={() => this.setState({ attempt: attempt + 1, detail: undefined })}
      />
    )
  }
}

interface SheetProps {
  detail: string
  onClose: () => void
  onRetry: () => void
}

/**
 * Stands outside PickerContext, so the header gets no album button and shows its plain title.
 */
function PickerErrorSheet({ detail, onClose, onRetry }: SheetProps) {
  const tr = useTr()
  return (
    <PickerFrame onBack={onClose}>
      <LibraryTrouble message={tr('相册打不开:') + detail} onRetry={onRetry} />
      <PickerHeader onClose={onClose} />
    </PickerFrame>
  )
}
