import { isNativeApp } from '../native.ts'

/** One light tap of the phone, unless it is no longer wanted by the time the plug-in is there. */
export async function lightImpact(stillWanted = () => true) {
  if (!isNativeApp) return
  try {
    const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
    if (stillWanted()) await Haptics.impact({ style: ImpactStyle.Light })
  } catch {
    // A phone without haptics.
  }
}
