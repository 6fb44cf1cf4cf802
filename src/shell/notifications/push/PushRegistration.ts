import type { Clock } from '#platform/clock.ts'

/** After the last one only another reason to try leads to more. */
const iosPushRetryDelays = [1000, 5000, 15_000, 30_000, 60_000]
const tokenPatienceMs = 20_000

interface Services {
  clock: Clock
  /** Whether the app may notify; who hasn't decided yet is asked. */
  mayNotify(): Promise<boolean>
  /** Has the system make out a token for this phone, which `takeToken` gets. */
  requestToken(): Promise<void>
  /** Differs for each sign-in and each of its renewals; nothing while nobody is signed in. */
  pushAuthKey(): string | undefined
  /** Tells the relay where to notify this phone; false when it didn't take that. */
  upload(token: string): Promise<boolean>
}

/** Keeps the relay informed of where this phone can be notified. */
export class PushRegistration {
  #isAwake = false
  #isAsking = false
  #iosPushUploadInFlight = false
  #iosPushToken: string | undefined
  /** What the relay knows. */
  #uploaded: string | undefined
  #retries = 0
  #cancelRetry: (() => void) | undefined
  #stopWaitingForToken: (() => void) | undefined

  constructor(private readonly services: Services) {}

  /** The app is on screen, or its connection differs: now it may work. */
  wake = () => {
    this.#isAwake = true
    this.#startOver()
    void this.#ensure()
  }

  sleep = () => {
    this.#isAwake = false
    this.#startOver()
    this.#endTokenWait()
  }

  takeToken = (token: string) => {
    this.#iosPushToken = token
    this.#endTokenWait()
    void this.#upload()
  }

  tokenFailed = () => {
    this.#iosPushToken = undefined
    this.#endTokenWait()
    this.#retry()
  }

  async #ensure() {
    if (this.#isAsking || !this.#isWanted()) return
    this.#isAsking = true
    try {
      // The system's question puts the app to sleep for as long as it shows.
      if (!(await this.services.mayNotify())) this.#iosPushToken = undefined
      else if (this.#iosPushToken) void this.#upload()
      else if (!this.#stopWaitingForToken) {
        this.#stopWaitingForToken = this.services.clock.after(tokenPatienceMs, this.tokenFailed)
        await this.services.requestToken()
      }
    } catch {
      this.tokenFailed()
    } finally {
      this.#isAsking = false
    }
  }

  async #upload() {
    const { pushAuthKey, upload } = this.services
    const token = this.#iosPushToken
    const place = this.#place()
    if (!token || !this.#isWanted() || this.#iosPushUploadInFlight || place === this.#uploaded) return
    this.#iosPushUploadInFlight = true
    const isTaken = await upload(token)
    this.#iosPushUploadInFlight = false
    if (isTaken) {
      this.#uploaded = place
      this.#startOver()
    }
    if (pushAuthKey() && place !== this.#place()) void this.#upload()
    else if (!isTaken) this.#retry()
  }

  #place = () => JSON.stringify([this.services.pushAuthKey(), this.#iosPushToken])

  #isWanted = () => this.#isAwake && this.services.pushAuthKey() !== undefined

  #retry() {
    const delay = iosPushRetryDelays[this.#retries]
    if (delay === undefined || this.#cancelRetry || !this.#isWanted()) return
    this.#retries++
    this.#cancelRetry = this.services.clock.after(delay, () => {
      this.#cancelRetry = undefined
      void this.#ensure()
    })
  }

  #startOver() {
    this.#retries = 0
    this.#cancelRetry?.()
    this.#cancelRetry = undefined
  }

  #endTokenWait() {
    this.#stopWaitingForToken?.()
    this.#stopWaitingForToken = undefined
  }
}
