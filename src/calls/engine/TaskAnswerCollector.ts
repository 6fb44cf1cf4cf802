import { finishedReply, type RunEvent } from './runEvents.ts'

/** Picks the answer out of the events of a run: the assistant's last message that asks for no tool. */
export class TaskAnswerCollector {
  #answer = ''
  #written = ''

  push(event: RunEvent) {
    if (event.type === 'text-delta' && typeof event.text === 'string') this.#written += event.text
    const reply = finishedReply(event)
    if (!reply || reply.isDisplayOnly) return
    this.#written = ''
    if (!reply.usesTool) this.#answer = reply.texts.join('\n') || this.#answer
  }

  finalText = () => this.#answer || this.#written.trim()
}
