import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Interpreter } from '#voice/interpret/Interpreter.ts'
import { createInterpreterClient } from '#voice/interpret/service/InterpreterClient.ts'
import { startInterpreterMic } from './startInterpreterMic.ts'

/** The app's own interpreter, with all that it has interpreted for whoever is signed in. */
export const interpreterOf = perSignIn(
  (ctl: MultiNodeController) => new Interpreter(createInterpreterClient(ctl, startInterpreterMic)),
)
