import { type ComponentType, type ReactNode, useEffect, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { FetchedOnce } from '#shared/onFirstUse.ts'
import { EmptyState, ErrorState } from '../kit/EmptyState.tsx'
import { useRetries } from '../useRetries.ts'

/** A screen whose code is fetched when it is first drawn, or ahead. */
export class FetchedScreen<ScreenProps extends object> extends FetchedOnce<ComponentType<ScreenProps>> {}

export function useFetched<ScreenProps extends object>(screen: FetchedScreen<ScreenProps>) {
  const { value, isMissing } = useSyncExternalStore(screen.subscribe, screen.snapshot)
  useEffect(() => void screen.prepare(), [screen])
  return { Screen: value, isMissing }
}

interface Props<ScreenProps extends object> {
  screen: FetchedScreen<ScreenProps>
  /** Shows while the screen is on its way. */
  waiting?: ReactNode
  /** Stands under whatever takes the screen's place. */
  below?: ReactNode
}

/** Draws a screen as soon as its code is there. Where that can't be had, only its own place says so. */
export function Fetched<ScreenProps extends object>({
  screen,
  waiting,
  below,
  ...props
}: Props<ScreenProps> & ScreenProps) {
  const { Screen, isMissing } = useFetched(screen)
  if (Screen) return <Screen {...(props as unknown as ScreenProps)} />
  return (
    <>
      {isMissing ? <MissingScreen screen={screen} /> : waiting}
      {below}
    </>
  )
}

/** Says that a screen's code didn't arrive, and asks for it again, or for the whole page if that is too old. */
export function MissingScreen<ScreenProps extends object>({
  screen,
}: {
  screen: FetchedScreen<ScreenProps>
}) {
  const tr = useTr()
  const { isOutdated, isRetrying } = useSyncExternalStore(screen.subscribe, screen.snapshot)
  useRetries(!isOutdated, screen.prepare)
  if (isOutdated) {
    const action = { label: tr('重新加载页面'), onClick: () => location.reload() }
    return <EmptyState scene="message" text={tr('应用已更新，重新加载后就能打开')} action={action} />
  }
  const message = tr('页面暂时无法显示')
  return <ErrorState scene="message" message={message} busy={isRetrying} onRetry={screen.retry} />
}
