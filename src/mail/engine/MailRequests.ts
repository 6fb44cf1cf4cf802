import type { MailCommands } from './MailBackend.ts'

interface Running {
  accountId: string
  method: keyof MailCommands
  /** False once the answer is outdated. */
  isCurrent(): boolean
  cancel(): void
}

/** The user wants it on this phone, wherever they go meanwhile. */
const isOrder = (method: keyof MailCommands) => method === 'mail.attachment'

/** What is under way. Whoever gives something up makes the answers to all that began before outdated, but not to orders. */
export class MailRequests {
  #moment = {}
  #isOver = false
  readonly #running = new Map<string, Running>()

  get isOver() {
    return this.#isOver
  }

  /** Taken before a wait; the answer tells whether its result is still wanted. */
  since(method: keyof MailCommands): () => boolean {
    const moment = this.#moment
    return () => (moment === this.#moment || isOrder(method)) && !this.#isOver
  }

  begin(requestId: string, running: Running) {
    this.#running.set(requestId, running)
    return () => this.#running.delete(requestId)
  }

  /** Whether an event belongs to a request of this kind that still counts. */
  isAwaited(method: keyof MailCommands, requestId: string, accountId: string) {
    const running = this.#running.get(requestId)
    return running?.method === method && running.accountId === accountId && running.isCurrent()
  }

  cancel(accountId: string | undefined) {
    this.#moment = {}
    for (const running of this.#running.values())
      if (!isOrder(running.method) && (accountId === undefined || running.accountId === accountId))
        running.cancel()
  }

  end() {
    this.#isOver = true
    for (const running of this.#running.values()) if (isOrder(running.method)) running.cancel()
  }
}
