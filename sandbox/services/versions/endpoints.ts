/*
 * Answers which versions of the app there are and serves a package to download. The Android
 * release is read from the world at each request, so a release brought out meanwhile shows up,
 * while the computer versions are one constant. The download is a slow stream of zero bytes.
 */
import { type Endpoints, open, signedIn } from '../../core/endpoint.ts'
import { object, oneOf } from '../../core/shape.ts'
import { appReleaseOf, newestVersion } from './state.ts'

/** Slow enough to be watched. */
const pieceMs = 400
const pieceBytes = 1 << 18
/**
 * 24 pieces of 262,144 bytes make 6,291,456, which is also the content-length, so the stream must
 * send exactly that many.
 */
const packageBytes = 24 * pieceBytes

export const versionEndpoints: Endpoints = {
  'GET /app/version': open({ query: object({ platform: oneOf('android') }) }, ({ origin, world }) => ({
    ...appReleaseOf(world),
    url: `${origin}/download/app.apk`,
    homepage: origin,
  })),

  'GET /download/app.apk': open({}, ({ world }) => {
    let sent = 0
    const stream = new ReadableStream<Uint8Array>({
      async pull(controller) {
        // The wait comes before the check, so the end takes a wait too: 24 pieces and the close
        // make 25 waits of 400 ms, ten seconds on the world's clock.
        await world.clock.wait(pieceMs)
        if (sent >= packageBytes) return controller.close()
        controller.enqueue(new Uint8Array(pieceBytes))
        sent += pieceBytes
      },
    })
    return new Response(stream, {
      headers: {
        'content-type': 'application/vnd.android.package-archive',
        'content-length': String(packageBytes),
      },
    })
  }),

  'GET /app/versions': open({}, () => ({
    platforms: {
      mac: { version: newestVersion },
      windows: { version: newestVersion },
      cli: { version: newestVersion },
    },
  })),

  'GET /app/skills': signedIn({}, () => ({ skills: [] })),
}
