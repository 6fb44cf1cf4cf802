import { type Surroundings, surroundingsOfPage } from '#im/data/surroundings.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { WorkbenchNews } from './api/WorkbenchNews.ts'
import { FileClient } from './files/FileClient.ts'
import { type WorkbenchHandle, workbenchHandle } from './WorkbenchHandle.ts'

/** The workbench of a group, for as long as the same person is signed in. Several screens may hold it. */
export class Workbench {
  /** What the relay is asked; its answers are clean records, and whatever goes wrong is thrown. */
  readonly api: WorkbenchHandle
  /** When to ask again. */
  readonly news: WorkbenchNews
  readonly files: FileClient

  constructor(
    readonly signIn: SignedIn<MultiNodeController>,
    readonly conv: string,
    readonly surroundings: Pick<
      Surroundings,
      'clock' | 'isHidden' | 'keyValue' | 'onSeen'
    > = surroundingsOfPage,
  ) {
    this.api = workbenchHandle(signIn, conv)
    this.news = new WorkbenchNews(conv, signIn.ctl, surroundings)
    this.files = new FileClient(signIn, this.api.results, surroundings.clock)
  }
}

const workbenches = perSignIn((_: MultiNodeController, _account, signIn) => {
  const known = new Map<string, Workbench>()
  return (conv: string) => {
    const workbench = known.get(conv) ?? new Workbench(signIn, conv)
    known.set(conv, workbench)
    return workbench
  }
})

/** Components read it with `useController`, and so go over to the next sign-in's. */
export const workbenchFor = (ctl: MultiNodeController, conv: string) => workbenches(ctl)(conv)

/**
 * A small store that each workbench has once, made when it is first asked for. A room adds its own beside the class,
 * as in `export const spacesOf = perWorkbench((workbench) => new Spaces(workbench))`, and everybody else reads
 * `spacesOf(workbench)`. `spaces`, `people`, `results`, `tasks` and `navigation` have one each.
 */
export function perWorkbench<Store>(create: (workbench: Workbench) => Store) {
  const made = new WeakMap<Workbench, { store: Store }>()
  return (workbench: Workbench): Store => {
    const known = made.get(workbench)
    if (known) return known.store
    const store = create(workbench)
    made.set(workbench, { store })
    return store
  }
}
