// What a signed-out visitor loads first, compressed: the entry script with all that it imports, and the styles.
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'

const limits = { js: 150, css: 25 }
const mostFiles = 15
const html = readFileSync('dist/index.html', 'utf8')
const entries = [...html.matchAll(/(?:src|href)="(\.\/assets\/[^"]+\.(?:js|css))"/g)].map((match) =>
  join('dist', match[1] ?? ''),
)

const files = new Set<string>()
function follow(file: string) {
  if (files.has(file)) return
  files.add(file)
  if (!file.endsWith('.js')) return
  const code = readFileSync(file, 'utf8')
  for (const [, path = ''] of code.matchAll(/(?:\bfrom|\bimport)\s*["'](\.\/[^"']+\.js)["']/g)) {
    follow(join(dirname(file), path))
  }
}
entries.forEach(follow)

let over = files.size > mostFiles
for (const kind of ['js', 'css'] as const) {
  const own = [...files].filter((file) => file.endsWith(`.${kind}`))
  const kB = own.reduce((sum, file) => sum + gzipSync(readFileSync(file)).length, 0) / 1000
  over ||= kB > limits[kind]
  console.log(`${kind.toUpperCase()} ${kB.toFixed(1)} kB gzip of ${limits[kind]} kB, ${own.length} files`)
}
if (over) process.exitCode = 1
