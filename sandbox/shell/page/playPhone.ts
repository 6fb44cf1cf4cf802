import { installBridge } from './bridge.ts'
import { Phone, type Platform } from './Phone.ts'
import type { Plugin } from './plugin.ts'
import { subjects } from './subjects/all.ts'

/** Makes the page find itself in a phone's shell. The app's modules must not be loaded before. */
export function playPhone(platform: Platform, search = location.search) {
  const phone = new Phone(platform, search)
  const plugins: Record<string, Plugin> = {}
  for (const [name, plugin] of subjects.flatMap((subject) => Object.entries(subject(phone)))) {
    if (name in plugins) throw new Error(`Two subjects bring the plug-in ${name}`)
    if (plugin) plugins[name] = plugin
  }
  installBridge(phone, plugins)
  return phone
}
