import type { MiniAppLaunch } from '../records/launch.ts'
import type { MiniAppListing } from '../records/listing.ts'

/** What is known of an app that runs: its version has the first word, then the launch, then the directory. */
export function appFacts(listing: MiniAppListing, launch?: MiniAppLaunch) {
  const row = { ...listing, ...launch?.app }
  const { orientation, canvas, share } = launch?.version.manifest ?? {}
  return {
    ...row,
    orientation: orientation ?? row.orientation ?? 'auto',
    canvas: canvas ?? row.canvas,
    share: share ?? row.share,
  }
}
