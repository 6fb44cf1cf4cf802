import { type InstalledApp, installedAppsPlugin } from '#platform/plugins/installedApps.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HttpAuth } from '#relay/link.ts'
import { apkMimeType } from '../apk.ts'

export type { InstalledApp }

export const hasInstalledApps = () => installedAppsPlugin() !== undefined

export const listInstalledApps = async (): Promise<InstalledApp[]> =>
  (await installedAppsPlugin()?.listInstalled())?.apps ?? []

interface ApkUpload {
  packageName: string
  name: string
  /** Tells the uploads apart that run at the same time. */
  tag: string
  auth: HttpAuth
  onProgress?: (loaded: number, total: number) => void
}

type ApkUploadResult = { ok: true; id: string; size: number } | { ok: false; error: string }

/** Lets the phone send an app's package to the relay's store of chat files. Whatever goes wrong stands in the result. */
export async function uploadInstalledApk({
  packageName,
  name,
  tag,
  auth,
  onProgress,
}: ApkUpload): Promise<ApkUploadResult> {
  const plugin = installedAppsPlugin()
  if (!plugin) return { ok: false, error: 'InstalledApps unavailable' }
  const listening = plugin.addListener('uploadApkProgress', (progress) => {
    if (progress.tag === tag) onProgress?.(progress.loaded, progress.total)
  })
  try {
    await listening
    const request = { packageName, baseUrl: auth.base, authToken: auth.token, name, mime: apkMimeType, tag }
    const { id, size } = await plugin.uploadApk(request)
    return { ok: true, id, size }
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  } finally {
    void listening.then((listener) => listener.remove()).catch(() => {})
  }
}
