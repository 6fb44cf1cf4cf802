import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

const pdf = new URL('../node_modules/pdfjs-dist/', import.meta.url)
/** Tables for Chinese texts, fonts that a file may leave out, decoders for rare pictures. */
const folders = ['cmaps', 'standard_fonts', 'wasm', 'iccs']

const pdfFiles = () =>
  folders.flatMap((folder) => readdirSync(new URL(folder, pdf)).map((name) => `${folder}/${name}`))

/** Libraries that only workers and first uses ask for: a server that finds them late loads the page anew. */
const include = [
  '@e965/xlsx',
  '@noble/hashes/sha2.js',
  '@noble/hashes/utils.js',
  'docx-preview',
  'fflate',
  'parse5',
  'pdfjs-dist/legacy/build/pdf.mjs',
  'pdfjs-dist/legacy/build/pdf.worker.mjs',
  ...['commands', 'history', 'inputrules', 'keymap', 'model', 'schema-list', 'state', 'view'].map(
    (part) => `prosemirror-${part}`,
  ),
  'saxes',
]

/** Puts what the PDF library fetches by name below "pdf/", beside the app. */
export function previewLibraries(): Plugin {
  return {
    name: 'preview-libraries',
    config: () => ({ optimizeDeps: { include } }),
    generateBundle() {
      for (const file of pdfFiles()) {
        this.emitFile({ type: 'asset', fileName: `pdf/${file}`, source: readFileSync(new URL(file, pdf)) })
      }
    },
    configureServer(server) {
      const known = new Set(pdfFiles())
      server.middlewares.use('/pdf', (request, response, next) => {
        const file = (request.url ?? '').replace(/^\//, '').replace(/\?.*/, '')
        if (known.has(file)) response.end(readFileSync(new URL(file, pdf)))
        else next()
      })
    },
  }
}
