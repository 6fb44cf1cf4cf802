/*
 * Turns a tap on a result into what the user gets to see. `open` sends links to the browser and
 * attachments to `#openFile`, which chooses between a viewer, the system's preview, the file page
 * and a download; `share` builds the text for the forward sheet. `open`, `share` and `leave` all
 * advance `#turn`, so an answer that comes late can tell that it has been overtaken.
 */
import { needsSystemPreview } from '#files/phone/systemPreview.ts'
import { docBytesFor } from '#files/relay/chatFiles.ts'
import type { ForwardPayload } from '#forward/content/payload.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { canPreviewHostFile } from '#shared/files/filePreview.ts'
import { resultShareMarkdown, toResultShare } from '#shared/results/resultShare.ts'
import { singleUrlOf } from '#shared/text/links.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { Over } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { nameForOthers } from '../../people/mentionIdentity.ts'
import { peopleOf } from '../../people/People.ts'
import type { ResultAttachment, WorkbenchResult } from '../../records/result.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { redactResult } from '../../texts/redactUrls.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import type { ResultCreator } from '../creatorOf.ts'
import { openUrl } from '../openUrl.ts'

/**
 * A video carries an address that was fetched beforehand, whereas a picture is loaded by its
 * viewer and needs only the file.
 */
export type OpenedPart =
  | { kind: 'image'; file: ResultAttachment }
  | { kind: 'video'; file: ResultAttachment; url: string }
  /** Goes to whomever the user chooses. */
  | { kind: 'share'; payload: ForwardPayload }

/** What lies over the workbench because of a result; `ResultLayers` draws it. */
export class ResultOpening {
  readonly opened = new Over<OpenedPart>()
  /** The last thing that the user asked for counts. */
  #turn = 0

  constructor(private readonly workbench: Workbench) {}

  /** Nothing of it waits for the next visit. */
  leave = () => {
    // Clearing alone isn't enough: a video whose address is still on its way would open after the
    // user has left.
    this.#turn++
    this.opened.clear()
  }

  /** Shows the file of a result, or opens its link; what can't be shown is saved. */
  open = async (result: WorkbenchResult, isStillWanted = () => true) => {
    // A link without a `url` of its own has its address in the text.
    const { attachment, kind, text, url = text } = result
    const turn = ++this.#turn
    const navigation = navigationOf(this.workbench)
    const { steps } = navigation
    // If one video took turn 4 and another tap made it 5, the first finds 4 against 5 and stays
    // closed. A step of the navigation or the caller's own check has the same effect.
    const isWanted = () => turn === this.#turn && steps === navigation.steps && isStillWanted()
    try {
      if (kind === 'link') {
        // `openUrl` silently ignores what isn't an address, so the error is raised here to let the
        // user see the toast.
        if (!singleUrlOf(url)) throw new Error('no address')
        // Nothing is awaited before this, so the new window still counts as an answer to the tap
        // and isn't held back as a pop-up.
        openUrl(url)
      } else if (attachment) await this.#openFile(result, attachment, isWanted)
    } catch {
      if (isWanted()) showToast(workbenchTr('无法打开，请重试。'))
    }
  }

  /** Keys that are hidden here don't leave the group either, nor do the folders of a computer. */
  share = (result: WorkbenchResult, creator: ResultCreator) => {
    this.#turn++
    const { conv, signIn } = this.workbench
    const createdName = nameForOthers(peopleOf(this.workbench).snapshot().members, creator)
    const groupName = messagingFor(signIn.ctl).chats.find(conv)?.title ?? ''
    // Redacted before the texts are converted and joined, so the markdown is built from the
    // redacted result alone.
    const redacted = redactResult(result)
    const shared = {
      ...redacted,
      title: replyForPeople(redacted.title),
      text: replyForPeople(redacted.text),
    }
    const text = resultShareMarkdown(
      toResultShare(shared, { groupName, createdName, creatorKind: creator.kind }),
    )
    this.opened.open({ kind: 'share', payload: { origin: groupName, text, plain: true } })
  }

  async #openFile({ id, kind, revision }: WorkbenchResult, file: ResultAttachment, isWanted: () => boolean) {
    const { files, signIn } = this.workbench
    const { fileId, name, size } = file
    if (kind === 'image') return this.opened.open({ kind, file })
    if (kind === 'video') {
      const url = await files.original(fileId)
      // The only branch that waits before it opens a layer, hence the only one that asks whether
      // it is still wanted.
      return isWanted() ? this.opened.open({ kind, file, url }) : undefined
    }
    if (needsSystemPreview(name, size))
      return messagingFor(signIn.ctl).files.openFile({ fileId, name, size }, { preview: true })
    const save = () => files.downloadOriginal(file)
    // The failure is caught here and so never reaches `open`, whose toast would speak of opening
    // instead.
    if (!canPreviewHostFile(name, size)) return save().catch(lateWord(name))
    // Runs when the file page asks for it. Missing bytes become an error, so `load` either gives
    // content or fails.
    const load = async () => {
      const bytes = await docBytesFor(signIn.ctl, fileId, size)
      if (bytes) return bytes
      throw new Error(workbenchTr('下载失败'))
    }
    // The revision is part of the key: revision 3 of `a` gives `result:a:3`, and a later one
    // counts as another file.
    files.opened.open({ key: `result:${id}:${revision}`, name, size, load, save })
  }
}

export const resultOpeningOf = perWorkbench((workbench) => new ResultOpening(workbench))
