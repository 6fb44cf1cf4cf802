// Runs every benchmark of bench/, one after the other; each prints its figures beside their limits.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'

const wanted = process.argv.slice(2)
const benches = readdirSync('bench').filter((file) => file.endsWith('.ts') && !file.endsWith('.page.ts'))
let failed = false

for (const file of benches) {
  if (wanted.length && !wanted.some((name) => file.startsWith(name))) continue
  console.log(`\n${file.replace('.ts', '')}`)
  failed ||= spawnSync('npx', ['--no-install', 'tsx', `bench/${file}`], { stdio: 'inherit' }).status !== 0
}
if (failed) process.exitCode = 1
