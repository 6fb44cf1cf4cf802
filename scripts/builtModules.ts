import type { Plugin } from 'vite'

/** Puts the app's own function behind every `import()` of the built page, where the bundler has a simpler one. */
export function builtModules(): Plugin {
  return {
    name: 'built-modules',
    apply: 'build',
    transform: {
      filter: { id: /preload-helper/ },
      handler(code) {
        const name = /export (?:const|function) (\w+)/.exec(code)?.[1]
        if (!name) this.error('The bundler no longer says what stands behind an import().')
        return {
          code: `export { importBuilt as ${name} } from '/src/platform/builtModules.ts'`,
          map: null,
        }
      },
    },
  }
}
