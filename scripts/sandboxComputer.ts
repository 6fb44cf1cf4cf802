import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import type { Plugin } from 'vitest/config'
import type { BrowserCommand } from 'vitest/node'
import type { Sandbox } from '../sandbox/server.ts'
import { TestPhone } from '../sandbox/testPhone.ts'
import { request } from '../sandbox/testRequest.ts'

declare module 'vitest/browser' {
  interface BrowserCommands {
    askComputer: (method: string, params: object) => Promise<unknown>
    orderComputer: (action: string, fields?: object) => Promise<unknown>
    sandboxFaults: () => Promise<unknown[]>
    sandboxUrl: () => Promise<string>
  }
}

let sandbox: ChildProcess | undefined

async function start() {
  sandbox = fork('scripts/sandboxProcess.ts', { execArgv: ['--import', 'tsx'] })
  // Should it break down, the next file gets another one.
  sandbox.once('exit', () => {
    started = undefined
  })
  const [url] = await once(sandbox, 'message')
  const control = async (order: object) => (await request(url, 'POST', '/sandbox/control', order)).body
  const phone = await TestPhone.connect({ url } as Sandbox, await control({ action: 'account' }))
  const faults = async () => (await request(url, 'GET', `/sandbox/faults?account=${phone.account}`)).body
  return { control, faults, phone, url: String(url) }
}

let started: ReturnType<typeof start> | undefined
const phoneOfSandbox = () => (started ??= start())

const askComputer: BrowserCommand<[method: string, params: object]> = async (_, method, params) =>
  (await (await phoneOfSandbox()).phone.command(method, { ...params })).result

/** What happens to that computer, as in the sandbox's control panel. */
const orderComputer: BrowserCommand<[action: string, fields?: object]> = async (_, action, fields) => {
  const { control, phone } = await phoneOfSandbox()
  return control({ action, account: phone.account, device: 'pc-studio', ...fields })
}

/** What the app said that the computer or the relay doesn't know. */
const sandboxFaults: BrowserCommand = async () => (await phoneOfSandbox()).faults()

/** The relay's own address, for pages that it serves to everybody. */
const sandboxUrl: BrowserCommand = async () => (await phoneOfSandbox()).url

/** Components whose tests need real pictures get them from a computer of the sandbox. */
export const sandboxComputer = (): Plugin => ({
  name: 'sandbox-computer',
  config: () => ({
    test: { browser: { commands: { askComputer, orderComputer, sandboxFaults, sandboxUrl } } },
  }),
  async closeBundle() {
    ;(await started)?.phone.close()
    sandbox?.disconnect()
    started = undefined
    sandbox = undefined
  },
})
