import { type CSSProperties, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ScreenOrientationName } from '#platform/plugins/miniAppScreen.ts'
import type { LaunchParams } from '#shared/miniapps/launchParams.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { dispatchBack, useBackHandlerWhen } from '#ui/layers/back.ts'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { type OpenLayer, openLayers } from '#ui/layers/openLayers.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import type { SafeAreaInsets } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import type { MiniAppListing } from '../records/listing.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { AppStage } from './AppStage.tsx'
import { appFacts } from './appFacts.ts'
import { LoginQuestion } from './LoginQuestion.tsx'
import { MiniAppRun, type RunParts } from './MiniAppRun.ts'
import styles from './MiniAppRuntimeView.module.css'
import { RunCover } from './RunCover.tsx'
import { RunMenu } from './RunMenu.tsx'
import type { MiniAppShareOffer } from './RunSharing.ts'

export interface MiniAppRuntimeViewProps {
  client: MiniAppClient
  /** The controller, for what the relay pushes. */
  ctl: RunParts['pushes']
  app: MiniAppListing
  /** From the link that has opened the app. */
  launchParams?: LaunchParams | undefined
  /** How the phone is held now. */
  orientation: ScreenOrientationName
  /** What the phone's bars cover, where the app has asked for another screen than the rest has. */
  layoutInsets?: SafeAreaInsets | undefined
  /** A few words about the screen that stay in sight. */
  note?: string | undefined
  /** Makes the phone ready for an app that the relay has allowed; the answer undoes that at the end of the run. */
  prepare?: ((launch: MiniAppLaunch) => Promise<() => void>) | undefined
  /** Takes the app's card on to a chat; without it the link is copied. */
  onShare?: ((offer: MiniAppShareOffer) => Promise<void>) | undefined
  onClose: () => void
}

/**
 * Runs one small app over everything else. Whoever opens another app, or the same one again, gives it another `key`: app
 * and parameters are read once. The run ends, and asks `client` to release the launch, in a layout effect of this view.
 */
export function MiniAppRuntimeView(props: MiniAppRuntimeViewProps) {
  const [attempt, setAttempt] = useState(0)
  return <Attempt key={attempt} {...props} retry={() => setAttempt(attempt + 1)} />
}

type AttemptProps = MiniAppRuntimeViewProps & { retry: () => void }

function Attempt(props: AttemptProps) {
  const [run, setRun] = useState<MiniAppRun>()
  const begin = useEffectEvent(() => new MiniAppRun({ ...props, pushes: props.ctl, prepare, onClose }))
  const prepare = useEffectEvent(
    async (launch: MiniAppLaunch) => (await props.prepare?.(launch)) ?? (() => {}),
  )
  const onClose = useEffectEvent(() => props.onClose())
  useLayoutEffect(() => {
    const begun = begin()
    setRun(begun)
    return begun.end
  }, [])
  return run && <OverPage>{<RunScreen {...props} run={run} />}</OverPage>
}

function RunScreen({ run, app, client, retry, ...props }: AttemptProps & { run: MiniAppRun }) {
  const { orientation: held, layoutInsets, note, onShare } = props
  const tr = useMiniAppText()
  const screen = useRef<HTMLDivElement>(null)
  const [menuAnchor, setMenuAnchor] = useState<Element>()
  const [isInfoOpen, setInfoOpen] = useState(false)
  const view = useStore(run)
  const { phase, launch } = view
  const facts = appFacts(app, launch)
  const orientation = facts.orientation === 'auto' ? held : facts.orientation

  useDialog(screen, run.close, { onEscape: () => void dispatchBack() })
  const isTop = useTopLayer()
  useBackHandlerWhen(isInfoOpen, () => {
    setInfoOpen(false)
    return true
  })
  useEffect(() => {
    const seen = () => run.seen(document.visibilityState === 'visible')
    document.addEventListener('visibilitychange', seen)
    window.addEventListener('pageshow', seen)
    return () => {
      document.removeEventListener('visibilitychange', seen)
      window.removeEventListener('pageshow', seen)
    }
  }, [run])

  const isCovered = phase !== 'shown' || isInfoOpen || view.isChecking
  return (
    <div
      ref={screen}
      role="dialog"
      aria-modal="true"
      aria-label={facts.name}
      tabIndex={-1}
      className={styles.screen}
      style={layoutInsets && insetsStyle(layoutInsets)}
    >
      <div className={styles.bar}>
        {note && (
          <p role="status" className={styles.note}>
            {note}
          </p>
        )}
        <div className={styles.capsule}>
          <IconButton
            icon="more"
            label={tr('更多')}
            aria-haspopup="menu"
            aria-expanded={menuAnchor !== undefined}
            onClick={({ currentTarget }) => setMenuAnchor(currentTarget.parentElement!)}
          />
          <IconButton icon="close" label={tr('关闭')} onClick={run.close} />
        </div>
      </div>
      {phase !== 'over' && (
        <AppStage
          run={run}
          launch={phase === 'loading' || phase === 'shown' ? launch : undefined}
          name={facts.name}
          canvas={facts.canvas}
          orientation={orientation}
          isCovered={isCovered || !isTop}
        />
      )}
      {isCovered && (
        <RunCover
          run={run}
          view={view}
          facts={facts}
          closeInfo={isInfoOpen ? () => setInfoOpen(false) : undefined}
          retry={retry}
        />
      )}
      {view.isAskingLogin && <LoginQuestion screen={screen} answer={run.answerLogin} />}
      <RunMenu
        run={run}
        client={client}
        facts={facts}
        onShare={onShare}
        openInfo={() => setInfoOpen(true)}
        anchor={menuAnchor}
        close={() => setMenuAnchor(undefined)}
      />
    </div>
  )
}

/** Whether nothing has opened above the caller since it came: an app must not take the keys from that. */
function useTopLayer() {
  const [own] = useState<OpenLayer>(() => ({ kind: 'page' }))
  useLayoutEffect(() => openLayers.add(own), [own])
  return useStore(openLayers, ({ layers }) => layers.at(-1) === own)
}

const insetsStyle = ({ top, right, bottom, left }: SafeAreaInsets) =>
  ({
    '--safe-top': `${top}px`,
    '--safe-right': `${right}px`,
    '--safe-bottom': `${bottom}px`,
    '--safe-left': `${left}px`,
  }) as CSSProperties
