/*
 * Acts for somebody who sits at the Mac, writing in a native session or answering what it asks.
 * Both orders find their session through `placeOf` and then use the same session and turn objects
 * as the phone's methods, so a phone can follow along.
 */
import { computerOf, type Orders, order, which } from '../../core/order.ts'
import { flag, object, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { claudeOf, hasClaude } from './ClaudeSessions.ts'

const ofSession = { ...which, session: text }

interface Place {
  account?: string
  device: string
  session: string
}

function placeOf(world: World, { account, device, session: id }: Place) {
  const computer = computerOf(world, account, device)
  // The platform is checked first, so other computers end in the same error as an unknown id.
  const session = hasClaude(computer) ? claudeOf(computer).find(id) : undefined
  if (!session) throw new ShapeError(`there is no native session ${id} on ${device}`)
  return { claude: claudeOf(computer), session }
}

/**
 * One of the sessions that `startingSessions` creates.
 */
const gallery = { device: 'pc-studio', session: 'native-gallery' }

export const claudeOrders: Orders = {
  /** Somebody at the Mac writes in a native session; "permission", "ask me", "fail" and "slow" show something. */
  nativeTurn: order(
    object({ ...ofSession, prompt: text }),
    ({ prompt, ...place }, world) => {
      const { claude, session } = placeOf(world, place)
      // The order doesn't wait for the turn. A failure is in the transcript by then, and the empty
      // catch prevents an unhandled rejection; a busy session still throws here at once.
      claude.start(session, { prompt, images: [] }).done.catch(() => {})
    },
    {
      'Native session works': { ...gallery, prompt: '看看现在的代码' },
      'Native session asks for leave': { ...gallery, prompt: '权限' },
      'Native session has a question': { ...gallery, prompt: '问我' },
      'Native session fails': { ...gallery, prompt: '出错' },
      'Native session takes long': { ...gallery, prompt: '慢慢来' },
    },
  ),

  /** Somebody at the Mac answers what a native session waits for. */
  nativeAnswer: order(
    object({ ...ofSession, allow: flag }),
    ({ allow, ...place }, world) => {
      const { turn } = placeOf(world, place).session
      if (!turn) throw new ShapeError('nothing runs there')
      // No request id, so it answers whatever is open. With no open question the turn throws.
      turn.answer({ allow })
    },
    { 'Native session gets its leave': { ...gallery, allow: true } },
  ),
}
