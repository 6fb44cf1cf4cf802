import { inSight } from '#platform/appLifecycle.ts'
import { isNativeApp } from '#platform/native.ts'
import { apkInstallerPlugin } from '#platform/plugins/installedApps.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { throwWriteError } from './cacheFiles.ts'

export const apkMimeType = 'application/vnd.android.package-archive'

const longestLabel = 60

/** The name under which an installed app is sent. */
export function apkFileName(label: string, packageName: string) {
  const clean = (text: string) =>
    text
      .replace(/(?![\u0080-\u009f])\p{Cc}|[\\/:*?"<>|]/gu, '')
      .replace(/\s+/g, ' ')
      .trim()
  const start = withoutEnding([...clean(label)].slice(0, longestLabel).join(''), '. ')
  const app = clean(packageName)
  return start ? `${start}-${packageName}.apk` : `${app || 'app'}.apk`
}

function installer() {
  const plugin = apkInstallerPlugin()
  if (!plugin) throw new Error('ApkInstaller unavailable')
  return plugin
}

/** Opens the system's installer for a package on this phone, given by its path or its "file:" address. */
export async function installApk(file: string) {
  // Android shows no installer over another app, and says nothing of it.
  await inSight()
  await installer().install({ path: pathOfUri(file) })
}

/** A "file:" address as a path; a path stays as it is. */
export function pathOfUri(uri: string) {
  const path = uri.replace(/^file:\/\//, '')
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

/** The update under way: who asks meanwhile, be it after another sign-in, waits for the same. */
let update: Promise<void> | undefined

export async function downloadAndInstallApk(
  url: string,
  onProgress?: (bytes: number, total: number) => void,
) {
  if (!isNativeApp) {
    window.open(url, '_blank', 'noopener')
    return
  }
  const plugin = installer()
  const listening =
    onProgress &&
    plugin.addListener('downloadProgress', ({ bytes, contentLength }) =>
      onProgress(bytes, contentLength ?? 0),
    )
  try {
    await listening
    update ??= fetchAndInstall(url).finally(() => {
      update = undefined
    })
    await update
  } finally {
    await (await listening)?.remove()
  }
}

async function fetchAndInstall(url: string) {
  const { path } = await installer().download({ url }).catch(throwWriteError)
  if (!path) throw new Error('下载失败（无文件路径）')
  await installApk(path)
}
