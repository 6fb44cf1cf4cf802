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

/** The small tick with which a phone tells that a finger has reached something else. */
export async function selectionTick() {
  if (!isNativeApp) return
  try {
    const { Haptics } = await import('@capacitor/haptics')
    await Haptics.selectionStart()
    await Haptics.selectionChanged()
    await Haptics.selectionEnd()
  } catch {
    // A phone without haptics.
  }
}
