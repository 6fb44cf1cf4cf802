/*
 * Puts a `Capacitor` object on the window whose native calls end in the plug-ins handed in. A call
 * waits for the phone, is copied through JSON, logged in `phone.calls` and searched for secrets
 * before its method reads and runs it; the result crosses as JSON too. Listeners take the other
 * entry, `nativeCallback`, and are kept in the phone's own table.
 */
import { record } from '../../core/shape.ts'
import { noteFault } from './faults.ts'
import { refuseSecretIn } from './mail/secretWatch.ts'
import type { Phone } from './Phone.ts'
import { type Plugin, Refusal } from './plugin.ts'

type Callback = (data: unknown) => void

interface Bridge {
  Exception?: new (message: string, code?: string) => Error
  [name: string]: unknown
}

/** What crosses the border to native code is written out as JSON, both ways. */
const crossing = (value: unknown): unknown => JSON.parse(JSON.stringify(value ?? null)) ?? undefined

/** Gives the page the globals by which it finds itself in a phone's shell, with these plug-ins. */
export function installBridge(phone: Phone, plugins: Record<string, Plugin>) {
  const call = async (plugin: string, name: string, options: unknown) => {
    await phone.ready()
    // Missing options come out of `crossing` as undefined, so the method reads an empty object
    // instead.
    const request = crossing(options) ?? {}
    phone.calls.push({ plugin, method: name, request })
    refuseSecretIn(`${plugin}.${name}`, request)
    try {
      const method = plugins[plugin]![name]!
      return crossing(await method.run(method.read(request, `${plugin}.${name}`) as never))
    } catch (error) {
      // A `Refusal` is an answer that the app has to expect, so only other errors are noted as
      // faults. Both reach the app as a rejection.
      if (!(error instanceof Refusal)) noteFault(`${plugin}.${name}`, error)
      const { message, code } = error as Refusal
      throw new (bridge.Exception ?? Error)(message, code)
    }
  }

  const listening = (plugin: string, name: string, options: unknown, callback: Callback) => {
    const { eventName, callbackId } = record(options, `${plugin}.${name}`)
    if (name === 'addListener')
      return phone.listen(plugin, String(eventName), (data) => callback(crossing(data)))
    phone.unlisten(String(callbackId))
  }

  const bridge: Bridge = {
    PluginHeaders: Object.entries(plugins).map(([name, methods]) => ({
      name,
      methods: [
        ...Object.keys(methods).map((method) => ({ name: method, rtype: 'promise' })),
        { name: 'addListener', rtype: 'callback' },
        { name: 'removeListener', rtype: 'callback' },
      ],
    })),
    nativePromise: call,
    nativeCallback: listening,
    convertFileSrc: (address: string) => address.replace(/^file:\/\//, `${location.origin}/_capacitor_file_`),
  }
  phone.addresses.add('/_capacitor_file_/', (path) => phone.disk.file(`/${path}`))
  const receiver = { postMessage() {} }
  Object.assign(window, {
    Capacitor: bridge,
    ...(phone.platform === 'android'
      ? { androidBridge: receiver }
      : { webkit: { messageHandlers: { bridge: receiver } } }),
  })
}
