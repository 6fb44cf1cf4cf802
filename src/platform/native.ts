import { Capacitor, registerPlugin } from '@capacitor/core'

export type NativePlatform = 'ios' | 'android'

/** The native shell that hosts the page, or undefined in a plain browser. */
export const nativePlatform: NativePlatform | undefined = (() => {
  const name = Capacitor.isNativePlatform() ? Capacitor.getPlatform() : 'web'
  return name === 'ios' || name === 'android' ? name : undefined
})()

export const isNativeApp = nativePlatform !== undefined
export const isIos = nativePlatform === 'ios'
export const isAndroid = nativePlatform === 'android'

/** The app runs as a web page served over http or https, outside any shell. */
export const isWebBuild = !isNativeApp && /^https?:$/.test(globalThis.location?.protocol ?? '')

const plugins = new Map<string, object>()

/** One of the shell's own plug-ins by name, or undefined where the shell lacks it. */
export function nativePlugin<Contract extends object>(name: string): Contract | undefined {
  if (isNativeApp && !plugins.has(name) && Capacitor.isPluginAvailable(name)) {
    plugins.set(name, registerPlugin<Contract>(name))
  }
  return plugins.get(name) as Contract | undefined
}
