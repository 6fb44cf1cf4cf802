// Runs every benchmark of bench/, one after the other; each prints its figures beside their limits.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'

const wanted = process.argv.slice(2)
const benches = readdirSync('bench').filter((file) => file.endsWith('.ts') && !file.endsWith('.page.ts'))
const missed: string[] = []

for (const file of benches) {
  if (wanted.length && !wanted.some((name) => file.startsWith(name))) continue
  const name = file.replace('.ts', '')
  console.log(`\n${name}`)
  const { status } = spawnSync('npx', ['--no-install', 'tsx', `bench/${file}`], { stdio: 'inherit' })
  if (status !== 0) missed.push(name)
}
if (missed.length > 0) {
  console.error(`\nOver their limits: ${missed.join(', ')}`)
  process.exitCode = 1
}
