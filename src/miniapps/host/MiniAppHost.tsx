/*
 * Puts the floor with the small apps over the app's pages. One `MiniApps` object decides what the
 * floor shows, and the floor object tells whether it is open; the component subscribes to both and
 * hands going back and closing on to `MiniApps`. A card offered by the running app opens a
 * forwarding sheet beside the floor, not in it.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { MiniAppFloors } from '#ui/floor/MiniAppFloors.tsx'
import { useMiniAppFloor } from '#ui/floor/useMiniAppFloor.ts'
import { LeavingContext, useLeavingPlace } from '#ui/layers/leaving.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { useStore } from '#ui/useStore.ts'
import { miniAppsScreen } from './fetchedMiniApps.ts'
import { MiniApps } from './MiniApps.ts'

const ForwardSheet = onDemand(async () => (await import('#forward/content/ForwardSheet.tsx')).ForwardSheet)

interface Props {
  ctl: MultiNodeController
  /** The app's pages. */
  children: ReactNode
}

/** The app's pages, with the small apps of one account above them. */
export function MiniAppHost({ ctl, children }: Props) {
  const tr = useTr()
  const floor = useMiniAppFloor()
  // Made once per mount, so a later `ctl` in the props isn't taken up.
  const [apps] = useState(() => new MiniApps(ctl, floor))
  // The cleanup leaves the services open for a while; a `start` on the same object within that
  // time cancels their closing.
  useEffect(() => apps.start(), [apps])
  // While a shared app is being fetched, or has failed, there is a `link` but no `app`: the floor
  // counts as the centre, yet can't be dragged.
  const { app, link } = useStore(apps)
  const isOpen = useStore(floor, ({ open }) => open)
  return (
    <>
      <MiniAppFloors
        floor={floor}
        label={tr('小程序')}
        isCentre={!app}
        canDrag={!app && !link}
        onBack={apps.back}
        onClosed={apps.closed}
        content={
          <LeavingContext value={useLeavingPlace(apps.questions)}>
            <Fetched screen={miniAppsScreen} apps={apps} isPreview={!isOpen} />
          </LeavingContext>
        }
      >
        {children}
      </MiniAppFloors>
      <Opened over={apps.offer}>
        {({ text }, close) => (
          <OverPage>
            <ForwardSheet ctl={ctl} payload={{ origin: '', text, plain: true }} onClose={close} />
          </OverPage>
        )}
      </Opened>
    </>
  )
}
