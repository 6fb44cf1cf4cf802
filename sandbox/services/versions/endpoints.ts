import { type Endpoints, open, signedIn } from '../../core/endpoint.ts'
import { object, oneOf } from '../../core/shape.ts'
import { newestVersion } from './state.ts'

export const versionEndpoints: Endpoints = {
  'GET /app/version': open({ query: object({ platform: oneOf('android') }) }, ({ origin }) => ({
    version: '0.1.0',
    force: false,
    notes: '',
    url: `${origin}/download/app.apk`,
    homepage: origin,
  })),

  'GET /app/versions': open({}, () => ({
    platforms: {
      mac: { version: newestVersion },
      windows: { version: newestVersion },
      cli: { version: newestVersion },
    },
  })),

  'GET /app/skills': signedIn({}, () => ({ skills: [] })),
}
