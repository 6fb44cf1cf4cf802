import { programsOf } from '../../../assistant/programs.ts'
import type { Computer } from '../../../computer/computer.ts'
import { Refusal } from '../../../computer/method.ts'
import { stateOf } from '../../../core/stateOf.ts'
import { DevServer } from './DevServer.ts'

/** Where the computer's development server listens, as the computer knows it. */
const devServerPort = 3000
const ownNames = new Set(['127.0.0.1', 'localhost'])

/** What a simulated computer can reach: its own development server, while that runs, and nothing else. */
export class Network {
  #server: DevServer | undefined

  constructor(private readonly computer: Computer) {}

  /** The port of this machine behind an address of the computer's. */
  reach(host: string, port: number) {
    const isServing = programsOf(this.computer).services.some(({ alive }) => alive)
    if (!ownNames.has(host) || port !== devServerPort || !isServing)
      throw new Refusal(`connect ECONNREFUSED ${host}:${port}`)
    this.#server ??= new DevServer()
    return this.#server.port
  }
}

export const networkOf = stateOf((computer: Computer) => new Network(computer))
