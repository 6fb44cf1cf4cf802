import { Store } from '#shared/Store.ts'
import { locationBlockText, type MapLocation } from '#shared/text/locationBlocks.ts'
import { joinParagraphs } from '#shared/text/whitespace.ts'

/** Puts back a location whose message wasn't sent. */
export interface LocationRestore {
  scope: string
  location: MapLocation
  revision: number
}

interface LocationView {
  /** The conversation that the location was picked for. */
  scope?: string
  location?: MapLocation
}

/** The one location that goes with the next message to the assistant. */
export class LocationDraft extends Store<LocationView> {
  #revision = 0

  constructor() {
    super({})
  }

  /** Another conversation doesn't see it. */
  locationFor(scope: string) {
    const draft = this.snapshot()
    return draft.scope === scope ? draft.location : undefined
  }

  pick(scope: string, location: MapLocation) {
    this.#revision++
    this.change({ scope, location })
  }

  append(scope: string, text: string) {
    const location = this.locationFor(scope)
    return location ? joinParagraphs([text, locationBlockText(location)]) : text
  }

  clear(scope: string): LocationRestore | undefined {
    const location = this.locationFor(scope)
    this.#revision++
    this.change({ scope: undefined, location: undefined })
    return location && { scope, location, revision: this.#revision }
  }

  /** Refused once the user has picked or removed a location, or opened another conversation. */
  restore(scope: string, token: LocationRestore | undefined) {
    if (token?.scope !== scope || token.revision !== this.#revision) return false
    this.pick(scope, token.location)
    return true
  }
}
