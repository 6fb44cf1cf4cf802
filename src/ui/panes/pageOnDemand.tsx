import type { ComponentType } from 'react'
import { PageHeader } from '../kit/PageHeader.tsx'
import { FetchedScreen, MissingScreen, useFetched } from './Fetched.tsx'

/** A page whose code is fetched when it is first opened. Until then, and where that fails, there is a way back. */
export function pageOnDemand<Props extends { onBack: () => void }>(
  load: () => Promise<ComponentType<Props>>,
) {
  const screen = new FetchedScreen(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, when its file is read
  return function PageOnDemand(props: Props) {
    const { Screen, isMissing } = useFetched(screen)
    if (Screen) return <Screen {...props} />
    return (
      <div>
        <PageHeader title="" onBack={props.onBack} />
        {isMissing && <MissingScreen screen={screen} />}
      </div>
    )
  }
}
