import type { Plugin } from 'vite'

const module = '/src/markdown/code/patternOf.ts'
const literal = /^(const \w+ = )\/(.*\(\?<[!=].*)\/([a-z]*);$/gm

/** The library for diagrams makes patterns while it loads that an older Safari refuses, and would never arrive there. */
export function diagramPatterns(): Plugin {
  return {
    name: 'diagram-patterns',
    apply: 'build',
    transform: {
      filter: { id: /@mermaid-js\/core\//, code: /\(\?<[!=]/ },
      handler(code) {
        const guarded = code
          .replaceAll('new RegExp(', 'patternOf(')
          .replace(
            literal,
            (_, name, source, flags) => `${name}patternOf(${JSON.stringify(source)}, '${flags}');`,
          )
        return { code: `import { patternOf } from '${module}'\n${guarded}`, map: null }
      },
    },
  }
}
