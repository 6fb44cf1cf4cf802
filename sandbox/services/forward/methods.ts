import { filesOf } from '../../computer/files.ts'
import { type Methods, Refusal, world } from '../../computer/method.ts'
import type { Clock } from '../../core/clock.ts'
import { params, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { RelayFiles } from '../files/relayFiles.ts'

/** Where computers put files for the chats. They know the relay by nothing but the clock that they share with it. */
export const chatFilesOf = stateOf((_: Clock): { store?: RelayFiles } => ({}))

export const forwardMethods: Methods = {
  /** The computer gives a file to the relay by itself, which saves the way over the phone. */
  'im.uploadSessionMedia': (call) => {
    const { path } = params(call, { path: text, world })
    const { clock } = call.computer
    const files = filesOf(call.computer)
    const kept = chatFilesOf(clock).store?.keep(files.name(path), files.read(path))
    if (!kept) throw new Refusal('未登录')
    return { fileId: kept.id, name: kept.name }
  },
}
