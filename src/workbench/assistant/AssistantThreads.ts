import { currentLocale } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { watchKeyValue } from '#platform/keyValue.ts'
import { keepAttachments } from '../files/keptAttachments.ts'
import { homeOf } from '../spaces/Spaces.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { AssistantThread } from './AssistantThread.ts'
import { assistantScopeKey, KeptThreads } from './KeptThreads.ts'

/** The conversations with the assistant about a group's workbench, one for each space. */
class AssistantThreads {
  readonly #threads = new Map<string, AssistantThread>()
  readonly #kept: KeptThreads

  constructor(private readonly workbench: Workbench) {
    this.#kept = new KeptThreads(workbench.surroundings.keyValue, workbench.signIn.me)
  }

  /** The default space has an empty id. */
  of = (workbenchId: string) => {
    const known = this.#threads.get(workbenchId)
    if (known) return known
    const { api, conv, news, signIn, surroundings } = this.workbench
    const thread = new AssistantThread({
      scope: assistantScopeKey(conv, workbenchId, signIn.me),
      workbenchId,
      kept: this.#kept,
      clock: surroundings.clock,
      isCurrent: signIn.isCurrent,
      watch: watchKeyValue,
      onHidden: (action) => onAppActiveChange((isActive) => isActive || action()),
      ask: api.workbench.askAssistant,
      onActions: () => news.tell(),
      locale: currentLocale,
      tr: workbenchTr,
    })
    this.#threads.set(workbenchId, thread)
    const { uploads } = thread.images
    // The space may be known to be gone before its pictures are back.
    void keepAttachments(this.workbench, `assistant ${workbenchId}`, uploads).then(this.takeOver)
    return thread
  }

  /** A question that was begun for a space that is gone by now waits in the default one. */
  takeOver = () => {
    for (const [space, thread] of this.#threads)
      if (homeOf(this.workbench, space) !== space) this.of('').takeOver(thread)
  }
}

export const assistantThreadsOf = perWorkbench((workbench) => new AssistantThreads(workbench))
