import { readOpenStacks, setStackOpen } from '#media/deck/openStacks.ts'
import { Store } from '#shared/Store.ts'

/** The batches of pictures that the user has unfolded; they stay so. */
class OpenStacks extends Store<{ open: ReadonlySet<string> }> {
  constructor(private readonly me: string) {
    super({ open: readOpenStacks(me) })
  }

  set = (batch: string, isOpen: boolean) => this.change({ open: setStackOpen(this.me, batch, isOpen) })
}

const known = new Map<string, OpenStacks>()

export function openStacksOf(me: string): OpenStacks {
  const stacks = known.get(me) ?? new OpenStacks(me)
  known.set(me, stacks)
  return stacks
}
