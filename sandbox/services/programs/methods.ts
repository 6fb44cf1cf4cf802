/*
 * Lists, stops, reads and clears the programs of a computer, and reports a preview server while
 * one of them runs. The methods share the state behind programsOf(call.computer).
 */
import { programsOf } from '../../assistant/programs.ts'
import { type Methods, world } from '../../computer/method.ts'
import { optional, params, text } from '../../core/shape.ts'

/** Programs that the assistant left running. */
export const serviceMethods: Methods = {
  'services.list': (call) => {
    // Called for its check alone; the result isn't used.
    params(call, { world })
    const { services, monitors } = programsOf(call.computer)
    // An old computer answers with the bare list, others with an object that holds the monitors
    // too.
    return call.computer.old ? services : { services, monitors }
  },

  'services.stop': (call) => programsOf(call.computer).stop(params(call, { id: text, world }).id),

  'services.log': (call) => ({ text: programsOf(call.computer).log(params(call, { id: text, world }).id) }),

  'services.clearFinished': (call) => {
    programsOf(call.computer).clearFinished(params(call, { sessionId: optional(text), world }))
  },

  'preview.detect': (call) => {
    params(call, { world })
    // One live service is enough, and the port reported is 3000 whichever it is.
    const isServing = programsOf(call.computer).services.some(({ alive }) => alive)
    const lastSeen = call.computer.clock.now()
    return { servers: isServing ? [{ port: 3000, url: 'http://localhost:3000', lastSeen }] : [] }
  },
}
