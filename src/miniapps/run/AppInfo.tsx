/*
 * Lays out what is known of a running app: its description from `facts`, its version and
 * permissions from the launch, and the user's login consent from the run's view. What depends on
 * the launch stays out until there is one. Taking consent back goes through the run, which changes
 * the view at once and restores it if the relay refuses, so nothing is kept here.
 */
import { Button } from '#ui/kit/Button.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import type { appFacts } from './appFacts.ts'
import type { MiniAppRun, RunView } from './MiniAppRun.ts'
import { PermissionList } from './PermissionList.tsx'
import styles from './RunCover.module.css'

interface Props {
  run: MiniAppRun
  view: RunView
  facts: ReturnType<typeof appFacts>
  back: () => void
}

/** What runs here, what it may do, and whether it may recognise its user. */
export function AppInfo({ run, view: { launch, isLoginConsented }, facts, back }: Props) {
  const tr = useMiniAppText()
  // Without a version in the manifest, the first eight characters of the version's id stand in for
  // it.
  const version = launch && (launch.version.manifest.version ?? launch.version.id.slice(0, 8))
  return (
    <>
      {facts.description && <p className={styles.text}>{facts.description}</p>}
      {version && (
        <p className={styles.fact}>
          {tr('版本')} <span>v{version}</span>
        </p>
      )}
      {launch && launch.permissions.length > 0 && (
        <>
          <h3 className={styles.head}>{tr('所需权限')}</h3>
          <PermissionList {...launch} />
        </>
      )}
      {launch?.permissions.includes('login') && (
        <div className={styles.text}>
          <p>{tr(isLoginConsented ? '已允许它识别你的身份' : '尚未允许它识别你的身份')}</p>
          {isLoginConsented && (
            <>
              <p className={styles.fine}>
                {tr('撤回后它下次要重新征得你同意。它此前已经记住的内容存在作者那边，我们无法替你删除。')}
              </p>
              <Button size="small" onClick={() => void run.revokeLogin()}>
                {tr('撤回')}
              </Button>
            </>
          )}
        </div>
      )}
      <Button size="tall" wide onClick={back}>
        {tr('返回')}
      </Button>
    </>
  )
}
