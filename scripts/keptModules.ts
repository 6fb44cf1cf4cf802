import type { Plugin } from 'vitest/config'

/**
 * Modules stay as they are while tests run once, so a page that has some from an earlier file doesn't ask whether they
 * are still good: there are hundreds for each file.
 */
export function keptModules(): Plugin {
  let isWatching = false
  return {
    name: 'kept-modules',
    configureVitest({ vitest }) {
      isWatching = vitest.config.watch
    },
    configureServer(server) {
      if (isWatching) return
      server.middlewares.use((_, response, next) => {
        const writeHead = response.writeHead.bind(response)
        Object.assign(response, {
          writeHead(...head: [number]) {
            const isAskedAgain = response.getHeader('cache-control') === 'no-cache'
            if (isAskedAgain) response.setHeader('cache-control', 'max-age=3600')
            return writeHead(...head)
          },
        })
        next()
      })
    },
  }
}
