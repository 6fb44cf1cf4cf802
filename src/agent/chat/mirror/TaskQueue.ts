/** Runs tasks one after another in the order of the calls, whether those before succeeded or not. */
export class TaskQueue {
  #last: Promise<unknown> = Promise.resolve()

  run<T>(task: () => Promise<T>): Promise<T> {
    const result = this.#last.then(task)
    const settle = () => {}
    this.#last = result.then(settle, settle)
    return result
  }
}
