/*
 * Handles what a computer asks about moving a colleague, through one method whose action parameter
 * picks the function. The migration actions move a colleague between computers of the same
 * account, the handover actions pass one to another person. Long work is started without waiting
 * for it: the answer comes at once, and the status or the hand-over's row tells how far it is. A
 * Refusal carries words for the person, a ShapeError marks a call that makes no sense.
 */
import { filesOf } from '../../computer/files.ts'
import { type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { flag, oneOf, params, ShapeError, text } from '../../core/shape.ts'
import { Handover, handoversOf } from './handovers.ts'
import { colleagueOn, Move, movesOf } from './moves.ts'

function colleagueOf({ computer }: Call, id: string) {
  const colleague = colleagueOn(computer, id)
  if (!colleague) throw new Refusal('没有这位同事')
  return colleague
}

/**
 * The folder must exist and be empty; has() goes first so that list() is asked only about a known
 * path.
 */
function checkEmpty({ computer }: Pick<Call, 'computer'>, cwd: string) {
  const files = filesOf(computer)
  if (!files.has(cwd) || files.list(cwd).entries.length > 0)
    throw new Refusal('请选择空文件夹，避免覆盖已有文件。')
}

const actions: Record<string, (call: Call) => unknown> = {
  'migration.status'(call) {
    const { id } = read(call, { id: text })
    const move = movesOf(call.computer).get(id)
    // With a move, the colleague needn't be found on this computer any more; without one, an
    // unknown id is refused.
    if (!move) colleagueOf(call, id)
    return move?.status() ?? { pending: false, running: false }
  },

  'migration.start'(call) {
    const { id, ...order } = read(call, {
      id: text,
      targetHostId: text,
      cwd: text,
      includeWorkspace: flag,
      acknowledgeKbDetach: flag,
    })
    const { account } = call.computer
    const moves = movesOf(call.computer)
    const former = moves.get(id)
    // A pending move is run again, and the target and other fields of this call are ignored.
    if (former?.isPending) {
      void former.run()
      return { ok: true }
    }
    const colleague = colleagueOf(call, id)
    const target = account.computerOf(order.targetHostId)
    if (!target || target === call.computer) throw new ShapeError('a colleague moves to another computer')
    // Only a colleague who has knowledge bases needs the consent; none or an empty list passes.
    if (colleague.kbIds?.length && !order.acknowledgeKbDetach)
      throw new ShapeError('their knowledge bases need consent')
    checkEmpty({ computer: target }, order.cwd)
    const move = new Move(call.computer, colleague, order, former)
    moves.set(id, move)
    void move.run()
    return { ok: true }
  },

  'migration.cancel'(call) {
    const { id } = read(call, { id: text })
    const move = movesOf(call.computer).get(id)
    if (!move) throw new Refusal('这位同事没有在迁移')
    void move.cancel()
    return { ok: true }
  },

  /** The same offer again is the same hand-over. */
  'handover.offer'(call) {
    const fields = { id: text, colleagueId: text, recipientUsername: text, acknowledgeHistory: oneOf(true) }
    const { id, colleagueId, recipientUsername } = read(call, fields)
    const { computer: source, sandbox } = call
    const handovers = handoversOf(sandbox)
    const known = handovers.get(id)
    if (known) return { handover: known.row() }
    const recipient = sandbox.accounts.get(recipientUsername)
    if (!recipient || recipient === source.account) throw new ShapeError('a colleague goes to another person')
    const colleague = colleagueOf(call, colleagueId)
    // Only open ones are in the way: after a cancelled or declined offer the colleague can be
    // offered again under a new id.
    const isOffered = [...handovers.values()].some(
      (handover) => handover.offer.colleague === colleague && handover.isOpen,
    )
    if (isOffered) throw new Refusal('这位同事正在转交')
    const handover = new Handover(sandbox, { id, sender: source.account, recipient, source, colleague })
    handovers.set(id, handover)
    return { handover: handover.row() }
  },

  'handover.accept'(call) {
    const { id, cwd, targetName } = read(call, { id: text, cwd: text, targetName: text })
    const handover = handoverOf(call, id, 'recipient')
    // Without this, a second accept() could change the target of a hand-over on its way.
    if (handover.state !== 'offered') throw new Refusal('这个转交已经处理过了')
    checkEmpty(call, cwd)
    handover.accept({ computer: call.computer, cwd, name: targetName })
    return { handover: handover.row() }
  },

  'handover.run'(call) {
    const { id } = read(call, { id: text })
    const handover = handoverOf(call, id)
    // An account may have more computers than the two involved. Before acceptance only the source
    // counts.
    if (!handover.isPartOf(call.computer))
      throw new ShapeError('only the two computers go on with a hand-over')
    void handover.run()
    return { ok: true }
  },
}

const read = <Fields extends Parameters<typeof params>[1]>(call: Call, fields: Fields) => {
  // action and world are taken out, so that params() gets just the fields of the one action.
  const { action: _, world: __, ...given } = call.params
  return params({ params: given }, fields)
}

function handoverOf({ computer, sandbox }: Call, id: string, needed?: 'recipient') {
  const handover = handoversOf(sandbox).get(id)
  const role = handover?.roleOf(computer.account)
  // An unknown id, a stranger and the wrong side all get the same refusal.
  if (!handover || !role || (needed && role !== needed)) throw new Refusal('没有这个转交')
  return handover
}

export const mobilityMethods: Methods = {
  'colleagues.mobility': (call) => {
    const { action } = call.params
    const { world: _ } = params({ params: { world: call.params.world } }, { world })
    // hasOwn() keeps inherited names such as 'toString' from being taken for actions. A missing
    // action becomes 'undefined' and ends in the ShapeError below.
    const act = Object.hasOwn(actions, String(action)) ? actions[String(action)] : undefined
    if (!act) throw new ShapeError(`params.action must be one of ${Object.keys(actions).join(', ')}`)
    return act(call)
  },
}
