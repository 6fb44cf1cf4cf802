import { isNativeApp } from './native.ts'

/** Id and version of the installed app, or undefined in a browser. */
export const readAppInfo = async () =>
  isNativeApp ? (await import('@capacitor/app')).App.getInfo() : undefined
