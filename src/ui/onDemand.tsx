import type { ComponentType, ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { FetchedScreen, MissingScreen, useFetched } from './panes/Fetched.tsx'
import { Sheet } from './sheets/Sheet.tsx'

/** What lies over the page can be closed. */
interface Closing {
  onClose?: Close
  close?: Close
}

/**
 * A component whose code is fetched when it is first drawn; until then `place` stands there. If it doesn't arrive, its
 * place says so, or a sheet where it would have lain over the page.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  place: ReactNode = null,
) {
  const screen = new FetchedScreen(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each component, when its file is read
  return function OnDemand(props: Props & Closing) {
    const { Screen, isMissing } = useFetched(screen)
    if (Screen) return <Screen {...props} />
    if (!isMissing) return place
    const close = props.onClose ?? props.close
    const missing = <MissingScreen screen={screen} />
    return close ? <MissingSheet close={close}>{missing}</MissingSheet> : missing
  }
}

function MissingSheet({ close, children }: { close: Close; children: ReactNode }) {
  const tr = useTr()
  return (
    <Sheet title={tr('加载失败')} close={close}>
      {children}
    </Sheet>
  )
}
