import { BytesResult } from '../computer/method.ts'
import { Clock } from '../core/clock.ts'
import { World } from '../core/world.ts'
import { services } from '../services/all.ts'

type Message = Record<string, unknown>

/** Calls the methods of a computer as a phone would, without a relay between them. */
export class TestCaller {
  /** What the computer told everybody, by the id of the notice. */
  readonly notices: { id: string; event: Message }[] = []
  readonly sandbox
  readonly computer
  #calls = 0

  constructor({ speed = 5000, device = 'pc-studio' } = {}) {
    this.sandbox = new World(new Clock(speed), services)
    const account = this.sandbox.addAccount('tester', 'secret')
    this.computer = account.computers.find((computer) => computer.device === device)!
    this.computer.notify = (id, event) => {
      this.notices.push({ id, event })
    }
  }

  /** Starts a command; `events` fills while it runs. */
  begin(method: string, params: Message = {}) {
    const events: Message[] = []
    const id = `call-${++this.#calls}`
    const emit = (event: Message) => void events.push(structuredClone(event))
    const result = Promise.resolve(
      services.methods[method]!({
        id,
        method,
        params,
        computer: this.computer,
        sandbox: this.sandbox,
        emit,
      }),
    )
    return { events, result }
  }

  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for
  async ask(method: string, params: Message = {}): Promise<any> {
    const result = await this.begin(method, params).result
    return result instanceof BytesResult ? result.result : JSON.parse(JSON.stringify(result ?? null))
  }

  /** Sends a message and waits until the turn is over. */
  async say(prompt: string, more: Message = {}) {
    const { events, result } = this.begin('agent.run', {
      runId: `run-${++this.#calls}`,
      sessionId: 'workspace-main',
      world: 'workspace',
      permissionMode: 'global-auto',
      prompt,
      ...more,
    })
    await result
    return events
  }

  told(id: string) {
    return this.notices.filter((notice) => notice.id === id).map(({ event }) => event)
  }
}
