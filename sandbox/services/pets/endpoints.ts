/*
 * Lists an account's pets without their image data and serves each sheet on its own. A client
 * takes the id and revision from the list and needs both to fetch the atlas.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, text } from '../../core/shape.ts'
import { petsOf } from './state.ts'

export const petEndpoints: Endpoints = {
  'GET /app/pets': signedIn({}, ({ account }) => ({
    pets: petsOf(account).map(({ sheet, ...pet }) => ({
      ...pet,
      layout: 'tovra-8x11-v1',
      bytes: sheet.length,
      mimeType: 'image/png',
    })),
  })),

  'GET /app/pets/:id/atlas': signedIn(
    { query: object({ revision: text }) },
    ({ account, path, query, say }) => {
      const pet = petsOf(account).find(({ id }) => id === path.id)
      // A missing pet gives undefined here, which a required revision can't equal, so an unknown
      // id ends in the same 404 as a stale revision.
      if (pet?.revision !== query.revision)
        throw new Decline(404, say('桌宠不存在', 'There is no such pet'), 'not_found')
      return new Response(new Uint8Array(pet.sheet), { headers: { 'content-type': 'image/png' } })
    },
  ),
}
