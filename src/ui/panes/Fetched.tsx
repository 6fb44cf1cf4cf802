import { type ComponentType, type ReactNode, useEffect, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isWebBuild } from '#platform/native.ts'
import { Store } from '#shared/Store.ts'
import { ErrorState } from '../kit/EmptyState.tsx'

interface View<ScreenProps> {
  Screen?: ComponentType<ScreenProps>
  /** It didn't arrive. */
  isMissing: boolean
  /** The user has asked for it again. */
  isRetrying: boolean
}

/** A screen whose code is fetched when it is first drawn, or ahead. */
export class FetchedScreen<ScreenProps extends object> extends Store<View<ScreenProps>> {
  #fetching: Promise<void> | undefined

  constructor(
    private readonly load: () => Promise<ComponentType<ScreenProps>>,
    private readonly reload = () => location.reload(),
  ) {
    super({ isMissing: false, isRetrying: false })
  }

  /** Fetches it unless it is there or on its way. */
  prepare = (): Promise<void> => {
    this.#fetching ??= this.load().then(
      (Screen) => this.change({ Screen, isMissing: false }),
      () => {
        this.#fetching = undefined
        this.change({ isMissing: true })
      },
    )
    return this.#fetching
  }

  /** Some browsers never ask again for a module that once failed to arrive: there only a new page helps. */
  retry = async () => {
    this.change({ isRetrying: true })
    if (await isAppReachable()) {
      await this.prepare()
      if (this.snapshot().isMissing) this.reload()
    }
    this.change({ isRetrying: false })
  }
}

async function isAppReachable() {
  if (!isWebBuild) return true
  return fetch(document.baseURI, { method: 'HEAD', cache: 'no-store' }).then(
    () => true,
    () => false,
  )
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
  const tr = useTr()
  const { Screen, isMissing, isRetrying } = useSyncExternalStore(screen.subscribe, screen.snapshot)
  useEffect(() => {
    void screen.prepare()
    const again = () => void screen.prepare()
    window.addEventListener('online', again)
    return () => window.removeEventListener('online', again)
  }, [screen])
  if (Screen) return <Screen {...(props as unknown as ScreenProps)} />
  const message = tr('页面暂时无法显示')
  return (
    <>
      {isMissing ? (
        <ErrorState scene="message" message={message} busy={isRetrying} onRetry={screen.retry} />
      ) : (
        waiting
      )}
      {below}
    </>
  )
}
