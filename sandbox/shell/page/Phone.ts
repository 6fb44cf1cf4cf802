import { Disk } from './Disk.ts'
import { LocalAddresses } from './LocalAddresses.ts'
import { PhotoLibrary } from './photos/PhotoLibrary.ts'
import type { Plugin } from './plugin.ts'
import { type Sheet, showSheet } from './systemSheet.ts'

export type Platform = 'ios' | 'android'

/** Brings the plug-ins of one subject, those that this phone has; `subjects/all.ts` lists them. */
export type Subject = (phone: Phone) => Record<string, Plugin | undefined>

type Listener = (event: unknown) => void

/** The phone that the page plays: what all subjects share. Tests reach it as `phone`. */
export class Phone {
  /** Every call of the app, oldest first. */
  readonly calls: { plugin: string; method: string; request: unknown }[] = []
  readonly disk: Disk
  readonly addresses = new LocalAddresses()
  readonly photos: PhotoLibrary
  readonly #options: URLSearchParams
  readonly #listeners = new Map<string, { event: string; listener: Listener }>()
  readonly #unheard = new Map<string, unknown>()
  #registered = 0
  /** Its user is in another app. */
  isAway = false

  constructor(
    readonly platform: Platform,
    search: string,
  ) {
    this.#options = new URLSearchParams(search)
    this.disk = new Disk(platform)
    this.photos = new PhotoLibrary(Number(this.option('items') ?? 3216))
  }

  /** What the page's address says of the phone: "?shell=android&sdk=28". */
  option = (name: string) => this.#options.get(name) ?? undefined

  setOption = (name: string, value: string) => this.#options.set(name, value)

  /** Settles once files and addresses of the phone can be reached. */
  ready = () => Promise.all([this.disk.ready, this.addresses.ready])

  /** Tells the app something: `emit('ApkInstaller', 'downloadProgress', { bytes })`. */
  emit(plugin: string, event: string, data: unknown) {
    for (const row of [...this.#listeners.values()])
      if (row.event === `${plugin} ${event}`) row.listener(data)
  }

  /** Tells something to the first who listens, however late. */
  emitOnceHeard(plugin: string, event: string, data: unknown) {
    this.#unheard.set(`${plugin} ${event}`, data)
  }

  listen(plugin: string, event: string, listener: Listener) {
    const id = `listener-${++this.#registered}`
    const name = `${plugin} ${event}`
    this.#listeners.set(id, { event: name, listener })
    if (this.#unheard.has(name)) setTimeout(listener, 0, this.#unheard.get(name))
    this.#unheard.delete(name)
    return id
  }

  unlisten = (id: string) => this.#listeners.delete(id)

  /** Its user goes to another app, or comes back from there. */
  putAway(isAway: boolean) {
    this.isAway = isAway
    const visibilityState = isAway ? 'hidden' : 'visible'
    for (const [name, value] of Object.entries({ hidden: isAway, visibilityState }))
      Object.defineProperty(document, name, { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
    this.emit('App', 'appStateChange', { isActive: !isAway })
  }

  /** Shows a sheet of the system over the app; the answer is the pressed button, or none. */
  ask = (sheet: Sheet) => showSheet(sheet)
}
