import 'pdfjs-dist/legacy/build/pdf.worker.mjs'

/** What the library has found to be drawn, and what that asks for. */
interface Steps {
  fnArray: readonly unknown[]
  argsArray: readonly (readonly unknown[] | null)[]
}

interface Message {
  /** Some of a page. */
  chunk?: Partial<Steps> | null
  /** A font's letters may be drawings, too. */
  data?: readonly [name: unknown, kind: unknown, font?: { charProcOperatorList?: Record<string, Steps> }]
}

/** The page draws a pattern or a letter at one go, and hangs meanwhile. Real ones have some hundred steps. */
const mostAtOnce = 100_000

const stepsIn = (steps: Steps): number => steps.fnArray.length + stepsInPatterns(steps)

const stepsInPatterns = ({ argsArray = [] }: Partial<Steps>) =>
  argsArray.reduce((sum, args) => sum + (args?.[0] === 'TilingPattern' ? stepsIn(args[2] as Steps) : 0), 0)

const post = self.postMessage.bind(self)

function postWithin(message: Message, transfer: Transferable[] = []) {
  const letters = Object.values(message.data?.[2]?.charProcOperatorList ?? {})
  const steps = letters.reduce((sum, letter) => sum + stepsIn(letter), stepsInPatterns(message.chunk ?? {}))
  if (steps > mostAtOnce) throw new Error('too much to draw at once')
  post(message, { transfer })
}

// Where no worker starts, the library loads this into the page itself.
if (!('document' in self)) Object.assign(self, { postMessage: postWithin })
