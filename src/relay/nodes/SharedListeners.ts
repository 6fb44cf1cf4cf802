import type { Controller } from '../controller.ts'
import type { Attach, Unsubscribe } from './forwarding.ts'

/** Listeners that hear every controller, also those that come after them. */
export class SharedListeners {
  readonly #listenerRegs = new Map<Attach, Map<Controller, Unsubscribe>>()

  add(listener: Attach, controllers: readonly Controller[]): Unsubscribe {
    // One of its own, so that the same listener may come twice.
    const attach: Attach = (controller) => listener(controller)
    const offs = new Map(controllers.map((controller) => [controller, attach(controller)]))
    this.#listenerRegs.set(attach, offs)
    return () => {
      for (const off of offs.values()) off()
      offs.clear()
      this.#listenerRegs.delete(attach)
    }
  }

  attachTo(controller: Controller) {
    for (const [attach, offs] of this.#listenerRegs) offs.set(controller, attach(controller))
  }

  detachFrom(controller: Controller) {
    for (const offs of this.#listenerRegs.values()) {
      offs.get(controller)?.()
      offs.delete(controller)
    }
  }
}
