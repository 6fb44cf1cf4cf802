import { tr } from '#i18n/locale.ts'
import { maxImagesPerMessage } from '#media/picker/options/sizeChecks.ts'
import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { DraftPictures } from '../chat/sending/enclosures/DraftPictures.ts'
import type { ImageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import { chosenTopChatModel } from './chosenTopChatModel.ts'
import { HostedChatApi } from './HostedChatApi.ts'
import { hasStatus, mayBeDone } from './hostedChatRequest.ts'
import { OpenChat } from './OpenChat.ts'
import { topChatModelKey } from './storedKeys.ts'
import { TopChatDrafts } from './TopChatDrafts.ts'
import { TopChatRewriting } from './TopChatRewriting.ts'
import { TopChatSender } from './TopChatSender.ts'

/** What it takes from the phone; a test drives these itself. */
export interface HostedChatSurroundings {
  clock: Clock
  storage: KeyValueStore
  images: Pick<ImageDraftStore, 'load' | 'save'>
  consents: () => Promise<boolean>
  readAloud: (text: string) => void
  /** Calls back when the page is shown again, and when there is a network again. */
  onReturn: (listener: () => void) => () => void
}

const stopWithinMs = 4000

/**
 * The chat with a model on the relay, for one sign-in. While a screen reads it, it follows the reply that is being
 * written; what is in sight, and what was typed, stays when the screen goes.
 */
export class HostedChat {
  readonly #open: OpenChat
  readonly #api: HostedChatApi
  readonly #drafts: TopChatDrafts
  readonly #sender: TopChatSender
  /** What is on its way to the relay. */
  readonly #inTurn = oneAfterAnother()
  /** Changes what was sent already: messages that wait, and those that were replied to. */
  readonly rewriting: TopChatRewriting

  constructor(
    private readonly signIn: SignedIn<MultiNodeController>,
    private readonly around: HostedChatSurroundings,
  ) {
    const { ctl, me: account } = signIn
    const { clock, images, storage } = around
    const api = new HostedChatApi(signIn)
    const drafts = new TopChatDrafts(account, storage, images)
    const common = { account, api, clock, drafts, storage, now: clock.now, inTurn: this.#inTurn }
    const isSignedIn = () => signIn.isCurrent() && ctl.httpAuth() !== null
    const open = new OpenChat({
      ...common,
      readAloud: around.readAloud,
      isReady: isSignedIn,
      onReturn: (listener) => {
        const stops = [around.onReturn(listener), signIn.onRelayKnown(listener), this.#onNewToken(listener)]
        return () => {
          for (const stop of stops) stop()
        }
      },
    })
    const chosen = () => chosenTopChatModel(ctl, open.snapshot().model)
    const fetchModels = async () => {
      await ctl.fetchHosted().catch(() => {})
      if (chosen()) open.passed()
    }
    const model = () => {
      const id = chosen()
      if (!id) void fetchModels()
      return id
    }
    this.#open = open
    this.#api = api
    this.#drafts = drafts
    this.#sender = new TopChatSender(open, { ...common, isSignedIn, model, consents: around.consents })
    this.rewriting = new TopChatRewriting(open, { ...common, isSignedIn, model })
    open.show({ model: storage.get(topChatModelKey(account)) })
  }

  /** A sign-in that was refused may be good again with its next token. */
  #onNewToken(listener: () => void) {
    const { ctl } = this.signIn
    const tokenNow = () => ctl.httpAuth()?.token
    let token = tokenNow()
    return ctl.changes.subscribe(() => {
      const before = token
      token = tokenNow()
      if (token && before && token !== before) listener()
    })
  }

  subscribe = (listener: () => void) => this.#open.subscribe(listener)
  snapshot = () => this.#open.snapshot()

  /** The same object for as long as one chat is in sight, also when a new one gets its id. */
  get inSight(): object {
    return this.#open.chat
  }

  /** Asks for the list of chats; what was there stays if that fails. */
  loadTopChatSessions = () => this.#open.loadTopChatSessions()
  openTopChatSession = (id: string) => this.#open.openTopChatSession(id)
  /** An empty chat; the relay learns of it with its first message. */
  newTopChat = () => this.#open.newTopChat()

  /** Deletes it at the relay, too; the newest of the others takes its place in sight. */
  deleteTopChat = async (id: string) => {
    const settle = this.#open.beginDeleting(id)
    try {
      await this.#api.deleteSession(id)
    } catch (error) {
      if (!hasStatus(error, 404) && !(mayBeDone(error) && (await this.#isGone(id)))) {
        return this.#open.fail(error)
      }
    } finally {
      settle()
    }
    const isInSight = this.#open.isInSight({ id })
    this.#open.gone(id)
    const [next] = this.#open.snapshot().sessions ?? []
    if (isInSight && next) void this.#open.openTopChatSession(next.id)
    else if (isInSight) this.#open.newTopChat()
    this.#drafts.forget(id)
    await this.#open.loadTopChatSessions()
  }

  #isGone = (id: string) =>
    this.#api.sessions().then(
      (rows) => !rows.some((row) => row.id === id),
      () => false,
    )

  /** Sends what is in the composer; while a reply is being written it waits for its end. */
  sendTopChatMessage = () => this.#sender.sendTopChatMessage()

  stopTopChatRun = async () => {
    const { chat } = this.#open
    // A message that is on its way can be stopped once it has arrived.
    if (!this.#open.reply.line) await this.#inTurn(async () => {})
    const { id } = chat
    if (!id) return
    const { line } = this.#open.reply
    this.around.clock.after(stopWithinMs, () => {
      const isSame = this.#open.isInSight({ id }) && this.#open.reply.line === line
      if (isSame && this.#open.snapshot().isRunning) void this.#open.reply.finishTopChatRun(id)
    })
    await this.#api.stop(id).catch((error) => mayBeDone(error) && this.#open.fail(error, { id }))
  }

  /** Lets the user choose pictures for the message. */
  pickTopChatImages = async () => {
    const { attachments } = this.#open.snapshot().composer.snapshot()
    if (attachments.length < maxImagesPerMessage) await this.#pictures().addImagesFromSource()
    else this.#open.note(tr('一条消息最多 5 张图片,请分批发送'))
  }

  /** Adds pictures that were taken, pasted or dropped. */
  pasteTopChatImages = (files: readonly Blob[]) => this.#pictures().add(files)

  /** They go to the chat that was in sight, which may get its id meanwhile. */
  #pictures() {
    const { chat } = this.#open
    const drafts = this.#drafts
    return new DraftPictures({
      get draft() {
        return drafts.of(chat.id)
      },
      notices: { screen: (text, ms) => this.#open.note(text, ms) },
      auth: () => this.signIn.ctl.httpAuth(),
      isWanted: this.signIn.isCurrent,
    })
  }

  chooseModel = (model: string) => {
    if (this.around.storage.set(topChatModelKey(this.signIn.me), model)) this.#open.show({ model })
    else this.#open.tell(tr('保存失败'))
  }
}
