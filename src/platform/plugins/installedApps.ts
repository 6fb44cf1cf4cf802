import type { PluginListenerHandle } from '@capacitor/core'
import { isAndroid, nativePlugin } from '../native.ts'

export interface InstalledApp {
  label: string
  packageName: string
  /** A PNG in base64. */
  icon?: string
}

/** The apps of an Android phone. Their packages never pass through the page. */
interface InstalledAppsPlugin {
  listInstalled(): Promise<{ apps?: InstalledApp[] }>
  /** Sends the package to the relay's store of chat files. */
  uploadApk(upload: {
    packageName: string
    baseUrl: string
    authToken: string
    name: string
    mime: string
    /** Comes back in the events of this upload. */
    tag: string
  }): Promise<{ id: string; size: number }>
  addListener(
    event: 'uploadApkProgress',
    listener: (progress: { tag: string; loaded: number; total: number }) => void,
  ): Promise<PluginListenerHandle>
}

export const installedAppsPlugin = () =>
  isAndroid ? nativePlugin<InstalledAppsPlugin>('InstalledApps') : undefined

/** Android's installer of packages. */
interface ApkInstallerPlugin {
  download(file: { url: string }): Promise<{ path?: string }>
  install(file: { path: string }): Promise<unknown>
  addListener(
    event: 'downloadProgress',
    listener: (progress: { bytes: number; contentLength?: number }) => void,
  ): Promise<PluginListenerHandle>
}

export const apkInstallerPlugin = () =>
  isAndroid ? nativePlugin<ApkInstallerPlugin>('ApkInstaller') : undefined
