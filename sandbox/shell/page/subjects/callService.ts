import { count, flag, object, oneOf, optional, text } from '../../../core/shape.ts'
import type { Phone } from '../Phone.ts'
import { method, type Plugin, Refusal } from '../plugin.ts'

const nothing = object({})

/**
 * What Android's background service does for a call. "?headset=bluetooth" or "?headset=headset" has one connected,
 * "?callService=refused" forbids the service, "silent" keeps the microphone from it, "?overlays=allowed" lets the app
 * draw over others. A test unplugs a headset with `phone.emit('BackgroundService', 'callRoute', …)`, and the system
 * ends the service with `phone.setOption('callService', 'ended')`.
 */
export function callService(phone: Phone): Plugin {
  let isRunning = false
  const headset = () => phone.option('headset')
  const openSettings = async () => {
    phone.emit('App', 'appStateChange', { isActive: false })
    const answer = await phone.ask({ title: 'Display over other apps', buttons: ['Allow', 'Back'] })
    if (answer === 'Allow') phone.setOption('overlays', 'allowed')
    phone.emit('App', 'appStateChange', { isActive: true })
  }
  return {
    setCallSpeaker: method(object({ on: flag, explicit: optional(flag) }), ({ on, explicit }) => {
      // A headset keeps the sound until somebody asks for the speaker.
      const route = (!on || !explicit ? headset() : undefined) ?? (on ? 'speaker' : 'earpiece')
      return { applied: true, route }
    }),
    startCallService: method(object({ name: text, startedAt: count }), () => {
      const state = phone.option('callService')
      if (state === 'refused') throw new Refusal('The system forbids a service of this kind')
      isRunning = true
      const notification = phone.option('notifications') !== 'blocked'
      return { started: true, microphone: state !== 'silent', notification }
    }),
    callServiceHeartbeat: method(nothing, () => ({
      running: isRunning && phone.option('callService') !== 'ended',
    })),
    stopCallService: method(object({ reason: oneOf('hangup', 'page-load') }), () => {
      const stopped = isRunning
      isRunning = false
      return { stopped }
    }),
    canDrawOverlays: method(nothing, () => ({ value: phone.option('overlays') === 'allowed' })),
    openOverlaySettings: method(nothing, () => {
      void openSettings()
      return { opened: true }
    }),
  }
}
