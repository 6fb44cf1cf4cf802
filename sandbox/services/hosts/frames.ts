/*
 * Handles the two frames that rename a computer of an account or make the account forget it.
 */
import { object, ShapeError, text } from '../../core/shape.ts'
import { type Frames, frame } from '../../relay/frames.ts'

export const hostFrames: Frames = {
  'rename-host': frame(object({ device: text, name: text }), ({ device, name }, { account }) => {
    if (name !== name.trim() || name.length > 64)
      throw new ShapeError('name must be trimmed, of at most 64 characters')
    account.computerOf(device)?.change({ name })
  }),

  'forget-host': frame(object({ device: text }), ({ device }, { account }, world) => {
    const computer = account.computerOf(device)
    if (computer) account.computers.splice(account.computers.indexOf(computer), 1)
    // Noted even if the account has no such computer now, and before the hosts are sent anew.
    account.formerComputers.add(device)
    world.relay.sendHosts(account)
  }),
}
