import { tr } from '#i18n/locale.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { sameAccount } from '#shared/account/names.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

/** What others see of the user; an empty text where the user has told nothing. */
export interface Profile {
  nickname: string
  /** "male", "female" or nothing. */
  gender: string
  region: string
  bio: string
}

interface View {
  /** Nothing until the relay has told it once. */
  profile?: Profile
  /** The newest that waits or is on its way. */
  saving?: keyof Profile
  /** The last change that wasn't saved, and why. */
  failed?: { field: keyof Profile; value: string; reason: string }
}

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onIm' | 'onStatus' | 'status' | 'username'>

const readProfile = ({ nickname, gender, region, bio }: Record<string, unknown>): Profile => ({
  nickname: filledText(nickname) ?? '',
  gender: filledText(gender) ?? '',
  region: filledText(region) ?? '',
  bio: filledText(bio) ?? '',
})

function keptProfile(account: string): Partial<View> {
  const kept = readImAux(account, 'me')
  return isRecord(kept) ? { profile: readProfile(kept) } : {}
}

/** The signed-in user's own profile, changed one field at a time. */
export class MyProfile extends Store<View> {
  /** Grows with each change: a profile that was asked for before it is outdated. */
  #changes = 0
  readonly #inOrder = oneAfterAnother()

  constructor(private readonly signIn: SignedIn<Ctl>) {
    super(keptProfile(signIn.me))
  }

  protected override whileHeard() {
    const { ctl } = this.signIn
    const stops = [ctl.onStatus(() => void this.#load()), ctl.onIm(this.#hear)]
    void this.#load()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** The user has another name since: it was changed on another device. */
  #hear = ({ event, username, nickname = '' }: ImEvent) => {
    const { profile, saving } = this.snapshot()
    const isMine = event === 'nickname' && sameAccount(username, this.signIn.me)
    if (!isMine || !profile || saving) return
    this.#changes++
    this.#take({ ...profile, nickname })
  }

  async #load() {
    const { ask, ctl } = this.signIn
    if (!isLinked(ctl.status)) return
    const changes = this.#changes
    const reply = await ask('GET', '/app/im/me')
    if (reply?.ok && changes === this.#changes) this.#take(readProfile(reply.ok))
  }

  /** True once the relay has it. Another field waits for its turn. */
  save = async (field: keyof Profile, value: string): Promise<boolean> => {
    if (this.snapshot().saving === field) return false
    this.forgetError(field)
    this.change({ saving: field })
    return this.#inOrder(() => this.#save(field, value))
  }

  async #save(field: keyof Profile, value: string) {
    const reply = await this.signIn.ask('POST', '/app/im/me', { body: { [field]: value } })
    this.#changes++
    const isOpen = isUncertain(reply)
    // The relay may have it all the same.
    if (isOpen) await this.#load()
    if (this.snapshot().saving === field) this.change({ saving: undefined })
    if (reply?.ok) this.#take(readProfile(reply.ok))
    const isSaved = reply?.ok !== undefined || (isOpen && this.snapshot().profile?.[field] === value)
    if (reply && !isSaved) this.change({ failed: { field, value, reason: reply.error || tr('保存失败') } })
    return isSaved
  }

  /** Of one field, or whichever it is. */
  forgetError = (field?: keyof Profile) => {
    if (!field || field === this.snapshot().failed?.field) this.change({ failed: undefined })
  }

  #take(profile: Profile) {
    const { failed } = this.snapshot()
    const isSaved = failed !== undefined && profile[failed.field] === failed.value
    this.change({ profile, ...(isSaved && { failed: undefined }) })
    writeImAux(this.signIn.me, 'me', profile)
  }
}

export const myProfileFor = perSignIn((_: MultiNodeController, _account, signIn) => new MyProfile(signIn))
