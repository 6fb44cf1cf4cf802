import { perSignIn } from '#relay/http/perSignIn.ts'
import { type ResultShare, toResultShare } from '#shared/results/resultShare.ts'
import { Store } from '#shared/Store.ts'
import { resultsApi } from '../../api/resultsApi.ts'
import { isGone, type WorkbenchRequest, workbenchRequest } from '../../api/workbenchRequest.ts'

type Named = Pick<ResultShare, 'conv' | 'resultId'>

const keyOf = ({ conv, resultId }: Named) => `${resultId} ${conv}`

/** Results that messages name, as the workbenches of the user's own groups have them. */
export class SharedResults extends Store<{ known: ReadonlyMap<string, ResultShare | 'gone'> }> {
  constructor(private readonly request: WorkbenchRequest) {
    super({ known: new Map() })
  }

  /** Nothing while nobody has read it. */
  find = (named: Named) => this.snapshot().known.get(keyOf(named))

  /** What couldn't be read stays as it was known. */
  read = async (named: Named) => {
    const { conv, resultId } = named
    const found = await resultsApi(this.request, { conv })
      .versions(resultId, { limit: 1 })
      .then(
        ({ versions: [newest] }) => (newest ? toResultShare(newest) : 'gone'),
        (error: unknown) => (isGone(error) ? 'gone' : undefined),
      )
    if (found) this.change({ known: new Map(this.snapshot().known).set(keyOf(named), found) })
  }
}

export const sharedResultsOf = perSignIn(
  (_ctl, _account, signIn) => new SharedResults(workbenchRequest(signIn)),
)
