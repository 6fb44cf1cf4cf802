/*
 * Turns a launch's permissions into rows of explanation, one for 'storage' and one for 'network';
 * other permissions add no row, so a launch with neither renders nothing visible. The addresses
 * under 'network' come from the manifest of the launched version, not from the permission itself:
 * when the manifest declares none, the heading stands over an empty list.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import styles from './RunCover.module.css'

/** What a running app may do, in words. Being recognised and playing together need none. */
export function PermissionList({ permissions, version }: MiniAppLaunch) {
  const tr = useMiniAppText()
  return (
    <>
      {permissions.includes('storage') && (
        <div className={styles.permission}>
          <Icon name="drive" size={18} full />
          <p>{tr('此小程序可读取和保存你在本应用中的数据，其他小程序无法读取。')}</p>
        </div>
      )}
      {permissions.includes('network') && (
        <div className={styles.permission}>
          <Icon name="globe" size={18} full />
          <div>
            <p>{tr('此小程序会从你的设备直接连接以下作者服务：')}</p>
            <ul className={styles.origins} aria-label={tr('审核通过的服务地址')}>
              {version.manifest.networkOrigins?.map((origin) => (
                <li key={origin}>{origin}</li>
              ))}
            </ul>
            <p className={styles.fine}>
              {tr('外部服务由作者提供并处理你发送的内容，不会获得你的 Pemberlo 登录凭据。')}
            </p>
          </div>
        </div>
      )}
    </>
  )
}
