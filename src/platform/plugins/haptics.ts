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

/** The small ticks of a phone while a finger goes through a list of things to choose from. */
export async function selectionHaptic(phase: 'start' | 'tick' | 'end') {
  if (!isNativeApp) return
  try {
    const { Haptics } = await import('@capacitor/haptics')
    if (phase === 'start') await Haptics.selectionStart()
    else if (phase === 'tick') await Haptics.selectionChanged()
    else await Haptics.selectionEnd()
  } catch {
    // A phone without haptics.
  }
}

/** One such tick by itself. */
export async function selectionTick() {
  for (const phase of ['start', 'tick', 'end'] as const) await selectionHaptic(phase)
}
