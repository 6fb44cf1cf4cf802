/*
 * Draws one running app or, when none runs, the centre where apps are picked, as the `apps` store
 * says. What the user does calls methods of that store, and its next state draws the screen anew.
 * Around a running app this code works out how the phone is held, which insets apply and whether a
 * note about turning it is due. A shared link that the store holds shows as a notice above the
 * centre, with a retry once it has failed.
 */
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { MiniAppCenter } from '../centre/MiniAppCenter.tsx'
import { interpreterOf } from '../interpreter/interpreterOf.ts'
import { useMiniAppText } from '../miniAppText.ts'
import { MiniAppRuntimeView } from '../run/MiniAppRuntimeView.tsx'
import { screenNote } from './holdScreen.ts'
import type { MiniApps, MiniAppsView } from './MiniApps.ts'
import styles from './MiniAppsScreen.module.css'
import { useHeldOrientation } from './useHeldOrientation.ts'

interface Props {
  apps: MiniApps
  /** It is being pulled into sight, and can't be used yet. */
  isPreview: boolean
}

/** What lies on the floor: the centre, or one app. */
export function MiniAppsScreen({ apps, isPreview }: Props) {
  const { app, link } = useStore(apps)
  // Hooks must run in the same order at every drawing, so this stands before the early return,
  // though only the centre needs it.
  const interpreter = useController(apps.ctl, interpreterOf)
  // Another `run` is another key: React then drops the old view with its state and mounts a new
  // one instead of reusing it.
  if (app) return <RunningApp key={app.run} apps={apps} app={app} />
  return (
    <>
      {link && <LinkNotice apps={apps} link={link} />}
      <div className={styles.centre} data-below={link !== undefined}>
        <MiniAppCenter
          centre={apps.centre}
          interpreter={interpreter}
          preview={isPreview}
          onOpen={apps.open}
          onClose={apps.close}
        />
      </div>
    </>
  )
}

function RunningApp({ apps, app }: { apps: MiniApps; app: NonNullable<MiniAppsView['app']> }) {
  const tr = useMiniAppText()
  const screen = useStore(apps, (view) => view.screen)
  const orientation = useHeldOrientation(screen?.state)
  // Without a screen state nothing counts as amiss, and 'auto' takes either way. An app that wants
  // 'landscape' on a phone held in 'portrait' doesn't fit, and then `screenNote` decides whether
  // there is anything to say.
  const fits = !screen || screen.wanted === 'auto' || screen.wanted === orientation
  const note = fits ? undefined : screenNote(screen.state)
  return (
    <MiniAppRuntimeView
      client={apps.services.client}
      ctl={apps.ctl}
      app={app.listing}
      launchParams={app.params}
      orientation={orientation}
      layoutInsets={screen?.state.supported ? screen.state.insets : undefined}
      note={note && tr(note)}
      prepare={apps.prepare}
      onShare={apps.shareApp}
      onClose={apps.leaveApp}
    />
  )
}

/** Tells of an app that somebody has shared. */
function LinkNotice({ apps, link }: { apps: MiniApps; link: NonNullable<MiniAppsView['link']> }) {
  const tr = useMiniAppText()
  const { error, share } = link
  return (
    <div className={styles.notice}>
      <Notice tone={error ? 'danger' : 'info'}>
        <span>{tr(error ?? '正在打开小程序…')}</span>
        {error && (
          <Button size="small" onClick={() => void apps.openShared(share)}>
            {tr('重试')}
          </Button>
        )}
      </Notice>
    </div>
  )
}
