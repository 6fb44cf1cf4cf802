// Every test: modules in Node, components and whole journeys in a real browser.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { chromiumPath } from './chromium.ts'

const run = (command: string, ...args: string[]) =>
  spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }).status ?? 1

function ensureBrowser() {
  const ready = () => chromiumPath() !== undefined || existsSync(chromium.executablePath())
  if (ready()) return true
  console.log('No Chromium found: installing one for the tests.')
  const canInstallPackages = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
  const libraries = canInstallPackages ? ['--with-deps'] : []
  if (run('npx', 'playwright', 'install', ...libraries, 'chromium') === 0 && ready()) return true
  if (canInstallPackages) {
    run('apt-get', 'update', '-q')
    run('apt-get', 'install', '-qy', '--no-install-recommends', 'chromium', 'fonts-noto-cjk')
  }
  return ready()
}

function stop(reason: string): never {
  console.error(reason)
  process.exit(1)
}

const named = process.env.CHROMIUM
if (named && !existsSync(named)) stop(`The setting CHROMIUM must be the path of a browser: ${named} is none.`)
if (!ensureBrowser()) {
  stop('The tests need Chromium: install it, or name its program in the setting CHROMIUM.')
}

for (const [command, ...args] of [
  ['vite', 'build', '--logLevel', 'warn'],
  ['tsx', 'scripts/size.ts'],
] as const) {
  const status = run('npx', '--no-install', command, ...args)
  if (status !== 0) process.exit(status)
}

const ended = (child: ChildProcess) =>
  new Promise<boolean>((resolve) => child.on('close', (status) => resolve(status === 0)))
const begin = (stdio: 'inherit' | 'pipe', ...command: string[]) =>
  spawn('npx', ['--no-install', ...command], { stdio, shell: process.platform === 'win32' })

// Both wait for browsers much of the time, which the other one uses. Modules tell at the end, and only what went wrong:
// so the last lines of a long run name every failure.
const modules = begin('pipe', 'tsx', 'scripts/modules.ts')
const told: Buffer[] = []
for (const stream of [modules.stdout, modules.stderr]) stream?.on('data', (part) => told.push(part))
const outcomes = await Promise.all([ended(begin('inherit', 'playwright', 'test')), ended(modules)])
process.stdout.write(Buffer.concat(told))
if (outcomes.includes(false)) process.exitCode = 1
