/*
 * Shapes a catalogue app for sending out: the directory row mixes in one account's favourites and
 * standing, the manifest depends on the app alone, and both take their layout from the same
 * defaults.
 */
import type { MiniApp } from './catalogue.ts'
import type { OwnMiniApps } from './state.ts'

const usualCanvas = { shortSide: 390, longSide: 760 }

/** An app as the directory lists it for one account. */
export function appRow(app: MiniApp, own: OwnMiniApps) {
  const { id, name, description, share } = app
  // An account without a standing of its own gets revision 1 and the catalogue's revoked value.
  const { revision, revoked } = own.standingOf(app)
  return {
    ...{ id, name, description, revision, versionId: versionIdOf(app) },
    ...layoutOf(app),
    iconUrl: `/app/miniapp-runtime/${id}/icon.svg`,
    favorite: own.favorites.has(id),
    available: !revoked,
    reviewStatus: revoked ?? 'approved',
    ...(share && { share }),
  }
}

export const versionIdOf = ({ id }: MiniApp) => `${id}-v1`

const layoutOf = ({ orientation = 'portrait', canvas = usualCanvas }: MiniApp) => ({ orientation, canvas })

export const manifestOf = (app: MiniApp) => ({
  ...layoutOf(app),
  version: app.version ?? '1.0',
  ...(app.origins && { networkOrigins: app.origins }),
  ...(app.share && { share: app.share }),
})
