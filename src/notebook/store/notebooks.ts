import { relayHttpBase } from '#relay/http/addresses.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { Notebook } from './Notebook.ts'
import { NotebookFailure, notebookRequest } from './notebookRequest.ts'
import { notebookScope } from './notebookScope.ts'
import { unsentNotebooks } from './unsentNotebooks.ts'

export type NotebookCtl = Pick<
  MultiNodeController,
  | 'account'
  | 'attentionSources'
  | 'httpAuth'
  | 'onImStatus'
  | 'onLinkRestored'
  | 'onNotebookChanged'
  | 'relayUrl'
  | 'username'
>

/** The notebooks of one sign-in, one for each region of the relay. */
class Notebooks {
  readonly #notebooks = new Map<string, Notebook>()
  readonly #unsent

  constructor(private readonly signIn: SignedIn<NotebookCtl>) {
    this.#unsent = unsentNotebooks(signIn.me)
  }

  /** That of the region in use; none is known before the app has one. */
  current() {
    const { account, username, relayUrl } = this.signIn.ctl
    const name = username || account
    return name && relayUrl ? this.#at(notebookScope(name, relayUrl)) : undefined
  }

  /** Sends what was written while another region was in use, or by an earlier run of the app. */
  sendLeft() {
    for (const scope of this.#unsent.scopes()) void this.#at(scope).syncNow()
  }

  #at(scope: string) {
    let notebook = this.#notebooks.get(scope)
    if (!notebook) {
      const { ctl, isCurrent } = this.signIn
      const [, relay] = JSON.parse(scope) as [string, string]
      const base = relayHttpBase(relay)
      const auth = () =>
        (isCurrent() && ctl.attentionSources().find((source) => source.base === base)) || null
      notebook = new Notebook(scope, {
        auth,
        request: async (...question) => {
          const reply = await notebookRequest(auth(), ...question)
          if (!isCurrent()) throw new NotebookFailure('请先登录')
          return reply
        },
        onChanged: ctl.onNotebookChanged.bind(ctl),
        onLineBack: (listener) => onLineBack(ctl, listener),
        isSignedIn: isCurrent,
        noteUnsent: (isUnsent) => {
          this.#unsent.note(scope, isUnsent)
          if (!isUnsent) this.#syncOthers(scope)
        },
        isUnsentElsewhere: () => this.#unsent.scopes().some((other) => other !== scope),
      })
      this.#notebooks.set(scope, notebook)
    }
    return notebook
  }

  /** What one region has got by now shows in the others. */
  #syncOthers(scope: string) {
    for (const other of this.#notebooks.values()) if (other.scope !== scope) void other.syncNow()
  }
}

const notebooksFor = perSignIn((_: NotebookCtl, _account, signIn) => new Notebooks(signIn))

/** The notebook of whoever is signed in, for `useController`; nothing before a relay is known. */
export const notebookOf = (ctl: NotebookCtl) => notebooksFor(ctl).current()

export const sendLeftNotes = (ctl: NotebookCtl) => notebooksFor(ctl).sendLeft()
