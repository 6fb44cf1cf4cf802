export interface Device {
  userAgent: string
  platform: string
  touchPoints: number
}

type HomeScreenHint = 'in-app-browser' | 'safari' | 'install' | 'menu'

const isAndroid = ({ userAgent }: Device) => /android/i.test(userAgent)

/** A tablet of Apple's calls itself a Mac, but one that can be touched. */
export const isPhone = (device: Device) =>
  /iphone|ipad|ipod|android/i.test(device.userAgent) ||
  (device.platform === 'MacIntel' && device.touchPoints > 1)

export const isAppleMobile = (device: Device) => isPhone(device) && !isAndroid(device)

/** How this browser adds a page to the home screen. */
export function homeScreenHint(device: Device, canInstall: boolean): HomeScreenHint {
  if (/micromessenger|qq\//i.test(device.userAgent)) return 'in-app-browser'
  if (isAppleMobile(device)) return 'safari'
  return canInstall ? 'install' : 'menu'
}
