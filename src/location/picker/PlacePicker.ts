import { type Clock, inTime } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { definedFields } from '#shared/definedFields.ts'
import { Store } from '#shared/Store.ts'
import type { MapLocation } from '#shared/text/locationBlocks.ts'
import type { LocationFix } from '../fix/LocationFix.ts'
import type { GeoPlace, GeoService } from './geoPlaces.ts'

export type LocationPick = Omit<MapLocation, 'coordinateSystem'>

export interface PickerView {
  /** Where the phone is, as far as it is known. */
  reading?: LocationFix
  locating: boolean
  isRefining: boolean
  /** Why the position can't be had or trusted: the code of the failure. */
  failure?: string
  address: string
  /** The address and the places around are on their way. */
  isDescribing: boolean
  /** Why there are no places around. */
  lack?: 'unavailable' | 'no data'
  nearby: readonly GeoPlace[]
  search: string
  /** What the search has found, while there is one. */
  found?: readonly GeoPlace[]
  /** Otherwise it is the own position. */
  selected?: GeoPlace
  isPicking: boolean
}

interface Services {
  clock: Clock
  geo: GeoService
  acquire: (options: { signal: AbortSignal }) => Promise<LocationFix>
  /** Whether the phone would tell by now; the user isn't asked. */
  isAllowed: () => Promise<boolean>
}

const searchDelayMs = 400
/** A place doesn't wait any longer for its map. */
const mapMs = 2000
/** Whoever has looked away for so long may be somewhere else. */
const oldMs = 3 * 60_000

export const placesOf = ({ found, nearby }: PickerView) => found ?? nearby

/** The own position is known and sure: without it nobody knows what is around. */
export const isPlaced = ({ failure, locating: isLocating, reading }: PickerView) =>
  reading !== undefined && failure === undefined && !isLocating

export const canPick = (view: PickerView) =>
  isPlaced(view) && !view.isPicking && (view.selected !== undefined || !view.isDescribing)

const isSame = (a: GeoPlace, b: GeoPlace) => a.name === b.name && a.lat === b.lat && a.lng === b.lng

/** Finds out where the phone is, and lets the user choose that or a place. */
export class PlacePicker extends Store<PickerView> {
  /** The position that is being found or refined; aborted once it isn't wanted. */
  #run = new AbortController()
  /** Better readings leave alone what the user has touched. */
  #isTouched = false
  /** What is searched for, without blanks around it. */
  #wanted = ''
  /** A row was tapped since these words were written: the tick stays there, whatever is found. */
  #hasChosen = false
  /** The position whose surroundings are shown or on their way. */
  #described: LocationFix | undefined
  #stopTimer = () => {}
  /** What is on its way to being sent, unless that was cancelled. */
  #picking: symbol | undefined
  /** Its page has gone. */
  hasLeft = false
  #stopWaiting = () => {}

  constructor(private readonly services: Services) {
    super({
      locating: false,
      isRefining: false,
      address: '',
      isDescribing: false,
      nearby: [],
      search: '',
      isPicking: false,
    })
  }

  /** Nothing is asked for any longer, and no answer matters. */
  stopAcquisition = () => {
    this.#run.abort()
    this.#stopTimer()
    this.#picking = undefined
    this.change({ locating: false, isRefining: false, isPicking: false })
  }

  /** The page closes, and ends all but what is being sent: that waits for no map any more. */
  leave = () => {
    this.hasLeft = true
    this.#stopWaiting()
    if (!this.#picking) this.stopAcquisition()
  }

  locate = async () => {
    const { locating: isLocating, isPicking } = this.snapshot()
    if (isLocating || isPicking) return
    this.hasLeft = false
    this.#isTouched = false
    this.#wanted = ''
    this.#stopTimer()
    this.change({
      address: '',
      lack: undefined,
      nearby: [],
      search: '',
      found: undefined,
      selected: undefined,
    })
    await this.#look()
  }

  /**
   * For whoever returns to the page: looks again after some minutes, or once it was allowed in the phone's settings.
   * What was typed or chosen stays.
   */
  renew = async () => {
    const { signal } = this.#run
    const wasRefused = this.snapshot().failure === 'location-permission-denied'
    // Android counts the end of a request for permission as another return.
    const isWanted = wasRefused ? await this.services.isAllowed() : this.#isOld()
    const { locating: isLocating, isPicking } = this.snapshot()
    if (isWanted && !isLocating && !isPicking && !signal.aborted) await this.#look()
  }

  #isOld() {
    const { reading } = this.snapshot()
    return reading !== undefined && this.services.clock.now() - reading.acquiredAt > oldMs
  }

  /** Settles when the position and its address are there; better ones follow. */
  async #look() {
    this.#run.abort()
    const run = new AbortController()
    this.#run = run
    const { signal } = run
    this.#described = undefined
    this.change({ locating: true, isRefining: false, isDescribing: false, failure: undefined })
    try {
      const fix = await this.services.acquire({ signal })
      if (signal.aborted) return
      this.change({ locating: false, isRefining: fix.refine !== undefined })
      const shown = this.#show(fix, signal)
      void this.#search()
      void this.#refine(fix, signal)
      await shown
    } catch (error) {
      // A place that was chosen can still be sent.
      if (!signal.aborted && this.snapshot().selected) this.change({ locating: false })
      else this.#fail(error, signal)
    }
  }

  #fail(error: unknown, { aborted }: AbortSignal) {
    if (aborted) return
    this.#described = undefined
    this.change({ failure: errorMessage(error), locating: false, isRefining: false, isDescribing: false })
  }

  select = (place?: GeoPlace) => {
    this.#isTouched = true
    this.#hasChosen = true
    this.change({ selected: place })
  }

  write = (search: string) => {
    this.#isTouched = true
    this.change({ search })
  }

  /** Searches a moment later, for the next letter may be on its way. */
  searchFor = (text: string) => {
    const wanted = text.trim()
    if (wanted === this.#wanted) return
    this.#wanted = wanted
    this.#hasChosen = false
    this.#stopTimer()
    if (wanted) this.#stopTimer = this.services.clock.after(searchDelayMs, this.#search)
    else if (this.snapshot().found) this.change({ found: undefined, selected: undefined })
  }

  /** Answers with what was chosen, or nothing when that isn't wanted any longer or nobody knows where it is. */
  async pick(ownName: string, withMap: boolean): Promise<LocationPick | undefined> {
    const { selected } = this.snapshot()
    if (!canPick(this.snapshot())) return undefined
    const picking = Symbol()
    this.#picking = picking
    this.change({ isPicking: true })
    if (!selected && this.#isOld()) await this.#look()
    const { reading, address, lack } = this.snapshot()
    const chosen = selected ?? { ...reading!, name: ownName, address }
    const thumb = withMap && !lack ? await this.#map(chosen) : undefined
    if (this.#picking !== picking) return undefined
    this.#picking = undefined
    this.change({ isPicking: false })
    if (this.hasLeft) this.stopAcquisition()
    if (this.snapshot().failure !== undefined) return undefined
    const { lat, lng, name } = chosen
    return definedFields({ lat, lng, name, address: chosen.address || undefined, thumb })
  }

  async #map(place: Pick<GeoPlace, 'lat' | 'lng'>) {
    if (this.hasLeft || !isPlaced(this.snapshot())) return undefined
    const left = new Promise<undefined>((resolve) => {
      this.#stopWaiting = () => resolve(undefined)
    })
    const { clock, geo } = this.services
    return inTime(clock, mapMs, Promise.race([geo.map(place), left]), undefined)
  }

  async #refine(fix: LocationFix, signal: AbortSignal) {
    try {
      for (let better = await fix.refine?.(); better && !signal.aborted; better = await better.refine?.())
        if (!this.#isTouched && !this.snapshot().isPicking) void this.#show(better, signal)
      if (!signal.aborted) this.change({ isRefining: false })
    } catch (error) {
      this.#fail(error, signal)
    }
  }

  async #show(reading: LocationFix, signal: AbortSignal) {
    this.change({ reading })
    const { lat, lng } = this.#described ?? {}
    if (lat !== reading.lat || lng !== reading.lng) await this.#describe(reading, signal)
  }

  async #describe(reading: LocationFix, signal: AbortSignal) {
    this.#described = reading
    this.change({ isDescribing: true, address: '' })
    const reply = await this.services.geo.describe(reading)
    if (signal.aborted || this.#described !== reading) return
    this.change({ isDescribing: false })
    if (!reply) return this.change({ address: '', lack: 'unavailable' })
    const { address, places } = reply
    this.change({ address, lack: address || places.length ? undefined : 'no data' })
    // A row that was chosen meanwhile stays where it is.
    if (!this.snapshot().selected || this.snapshot().found) this.change({ nearby: places })
  }

  #search = async () => {
    const wanted = this.#wanted
    const { signal } = this.#run
    const { reading } = this.snapshot()
    if (!wanted || !reading || !isPlaced(this.snapshot())) return
    const found = await this.services.geo.search(reading, wanted)
    if (!found || signal.aborted || wanted !== this.#wanted || !isPlaced(this.snapshot())) return
    if (!this.#hasChosen) return this.change({ found, selected: found[0] })
    const { selected } = this.snapshot()
    this.change({
      found: selected ? [selected, ...found.filter((place) => !isSame(place, selected))] : found,
    })
  }
}
