import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { sameAccount } from '#shared/account/names.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { counted } from '#shared/text/translate.ts'
import type { ConfirmOptions } from '#ui/layers/confirmDialog.tsx'
import type { Additions } from '../shared/Additions.ts'
import type { SharedPhotos } from '../uploads/SharedPhotos.ts'
import type { DriveDesk } from './DriveDesk.ts'
import type { DriveDownloads } from './DriveDownloads.ts'
import type { DriveListing, DriveSignIn } from './DriveListing.ts'
import type { DriveSelection } from './DriveSelection.ts'
import { drivePaths } from './drivePaths.ts'
import { missedShares } from './missedShares.ts'
import { type DriveFile, type DriveFolder, readDriveReply } from './records.ts'

interface Parts {
  signIn: DriveSignIn
  listing: DriveListing
  selection: DriveSelection
  desk: DriveDesk
  downloads: DriveDownloads
  confirm: (question: Omit<ConfirmOptions, 'until'>) => Promise<boolean>
  additions: Additions
  photos: SharedPhotos
}

const own = drivePaths()

const isOf = (kind: 'image' | 'video', { name }: DriveFile) => mimeForSave(name).startsWith(`${kind}/`)

/** What can be done with the files and folders of one drive. How it went stands on the desk. */
export class DriveActions {
  readonly #paths
  /** What was asked for and isn't answered yet, so that it isn't asked for twice. */
  readonly #running = new Set<string>()

  constructor(private readonly parts: Parts) {
    this.#paths = drivePaths(parts.listing.conv)
  }

  downloadDriveFile = (file: DriveFile) => {
    const { desk, downloads, listing } = this.parts
    return downloads.download(file, listing.conv, desk.say)
  }

  /** Asks first, except in the user's own drive, whose trash keeps it for a while. */
  deleteDriveFile = async (file: DriveFile) => {
    const { listing } = this.parts
    const isTrash = listing.snapshot().tab === 'trash'
    const isOwn = listing.conv === undefined
    if (isOwn && !isTrash) {
      await this.#change(file, 'DELETE', this.#paths.file(file.id), tr('已移入回收站(7 天内可恢复)'))
      return
    }
    const verb = tr(isTrash ? '彻底删除' : file.origin ? '取消分享' : '删除')
    const message = isTrash
      ? '彻底删除后无法恢复。'
      : file.origin
        ? '群里将看不到这个文件;分享者云盘里的原件不受影响。'
        : '群里所有人都将看不到这个文件。'
    const title = isTrash ? '彻底删除' : file.origin ? '取消分享' : '删除群文件'
    if (!(await this.#confirms(title, file, message, verb))) return
    await this.#change(file, 'DELETE', this.#paths.file(file.id) + (isTrash ? '?purge=1' : ''))
  }

  deleteDriveFolder = async (folder: DriveFolder) => {
    const isOwn = this.parts.listing.conv === undefined
    const isShared = !isOwn && folder.origin === 'share'
    const message = isOwn
      ? '文件夹和里面的文件都会移入回收站(7 天内可恢复)。'
      : isShared
        ? '整个文件夹连同里面的文件都将从群里撤下;分享者云盘里的原件不受影响。'
        : '群文件夹须为空才能删除(先移走或删掉里面的内容)。'
    const title = isShared ? '取消分享文件夹' : '删除文件夹'
    if (await this.#confirms(title, folder, message, tr(isShared ? '取消分享' : '删除')))
      await this.#change(folder, 'DELETE', this.#paths.folder(folder.id))
  }

  purgeTrashFolder = async (folder: DriveFolder) => {
    const message = '夹内文件一并彻底删除,无法恢复。'
    if (await this.#confirms('彻底删除文件夹', folder, message, tr('彻底删除')))
      await this.#change(folder, 'DELETE', `${own.folder(folder.id)}?purge=1`)
  }

  restoreFile = (file: DriveFile) => this.#change(file, 'POST', `${own.file(file.id)}/restore`)

  restoreFolder = (folder: DriveFolder) =>
    this.#change(folder, 'POST', `${own.folder(folder.id)}/restore`, tr('已恢复(连同夹内文件)'))

  /** Copies a group's file to the user's own drive. */
  saveToOwnDrive = async (file: DriveFile) => {
    const answer = await this.#copy(`${this.#paths.file(file.id)}/save`)
    if (!answer?.ok) return this.#tellTrouble(answer)
    this.parts.desk.say(tr(answer.ok.duplicate ? '我的云盘里已有这个文件' : '已转存到我的云盘'))
  }

  /** Gives a file another name, or makes a folder; the answer is why that failed. */
  submitDriveNameDialog = async (typed: string, file?: DriveFile): Promise<string | undefined> => {
    const name = withoutDirectionMarks(typed).trim()
    const { desk, listing } = this.parts
    const answer = file
      ? await this.#ask('POST', this.#paths.file(file.id), { name })
      : await this.#createFolder(name)
    if (!answer) return undefined
    const loading = answer.ok || isUncertain(answer) ? listing.loadDriveListing() : undefined
    if (answer.error !== undefined) {
      // A new name may have arrived though the answer got lost.
      if (file) await loading
      const isThere = ({ id, name: now }: DriveFile) => id === file?.id && now === name
      if (!loading || !listing.files.snapshot().rows.some(isThere)) return answer.error
    }
    desk.keep('')
    return undefined
  }

  #createFolder(name: string) {
    const { folder: parent } = this.parts.listing
    const request = `${this.#paths.root}${parent === undefined ? '' : `?folder=${encodeURIComponent(parent)}`}`
    return this.parts.additions.add(`${request} ${name}`, {
      listed: () => this.#ownFolders(name, request),
      add: () => this.#ask('POST', this.#paths.folders, { name, ...(parent !== undefined && { parent }) }),
    })
  }

  /** Those of this name that the user has made, or shared into a group. */
  async #ownFolders(name: string, request: string) {
    const answer = await this.#ask('GET', request)
    if (!answer?.ok) return answer
    const { me } = this.parts.signIn
    const isOwn = ({ addedBy = me }: DriveFolder) => sameAccount(addedBy, me)
    const { folders } = readDriveReply(answer.ok)
    return folders.flatMap((folder) => (folder.name === name && isOwn(folder) ? folder.id : [])).sort()
  }

  /** None is the root. */
  moveFile = async (file: DriveFile, folder: string | undefined) => {
    const { desk, listing } = this.parts
    const path = this.#paths.file(file.id) + (listing.conv === undefined ? '' : '/move')
    const answer = await this.#takeAway(file, 'POST', path, { folder: folder ?? null })
    if (!answer) return
    desk.say(answer.error ?? tr('已移动'))
    void listing.loadDriveListing()
  }

  /** Lets the user choose a group for an item. */
  chooseGroupFor = (item: DriveFile | DriveFolder) => this.parts.desk.open({ kind: 'groups', item })

  /** Lets the user choose a group for all that is selected. */
  openSelectionGroupPicker = () => this.parts.desk.open({ kind: 'groups' })

  shareDriveItemToGroup = async (item: DriveFile | DriveFolder, conv: string) => {
    if (!(await this.#mayTellPlaces([item]))) return
    const { desk, listing } = this.parts
    desk.keep(tr('正在分享…'))
    const { end, share } = this.#sharing([item], conv)
    const answer = await share(item)
    end()
    if (!answer) return desk.keep('')
    if (!answer.ok) return this.#tellTrouble(answer)
    const { duplicate, files } = answer.ok
    if (typeof files === 'number')
      desk.say(`${tr('整个文件夹已分享到群文件')} (${counted(files, tr('个文件'))})`)
    else desk.say(tr(duplicate ? '群里已有同名同内容的文件' : '已分享到群文件'))
    if (listing.conv === conv) await listing.loadDriveListing()
  }

  /** Shares these one after the other. Should the app end before, its next start names those that are left. */
  #sharing(items: readonly (DriveFile | DriveFolder)[], conv: string) {
    const { isCurrent, me } = this.parts.signIn
    const names = items.map(({ name }) => name)
    const unfinished = missedShares.begin(me, names)
    const share = async (item: DriveFile | DriveFolder) => {
      const reached = () => unfinished.reached(item.name)
      const answer = await this.#share(item, conv, reached)
      if (answer?.ok) reached()
      return answer
    }
    return { share, end: () => isCurrent() && unfinished.end() }
  }

  /** `onSafe` is called if it will arrive though the app ends. */
  #share(item: DriveFile | DriveFolder, conv: string, onSafe: () => void) {
    const path = `${own.file(item.id)}/share`
    if ('size' in item) {
      const copy = () => this.#copy(path, { conv })
      return isOf('image', item) ? this.parts.photos.share(item, conv, { copy, onSafe }) : copy()
    }
    const listed = () => this.#ownFolders(item.name, drivePaths(conv).root)
    const add = () => this.#ask('POST', path, { conv })
    return this.parts.additions.add(`${item.id} ${conv}`, { listed, add })
  }

  /** Photos lose their place on the way to a group. Films and folders are copied as they are, if the user wants that. */
  async #mayTellPlaces(items: readonly (DriveFile | DriveFolder)[]) {
    for (const item of items) {
      if (!('size' in item ? isOf('video', item) : await this.#hasMedia(item))) continue
      return this.parts.confirm({
        title: tr('分享到群文件'),
        message: tr('照片和视频里如果有拍摄地点,群里的人也能看到。'),
        confirmText: tr('分享'),
      })
    }
    return true
  }

  async #hasMedia({ id }: DriveFolder) {
    const answer = await this.#ask('GET', `${own.root}?${new URLSearchParams({ folder: id })}`)
    if (!answer?.ok) return true
    const { files, folders } = readDriveReply(answer.ok)
    return folders.length > 0 || files.some((file) => isOf('image', file) || isOf('video', file))
  }

  /** The relay copies no file to where it is already, and says so: a lost answer is asked for again. */
  async #copy(path: string, body?: object) {
    const answer = await this.#ask('POST', path, body)
    return isUncertain(answer) ? this.#ask('POST', path, body) : answer
  }

  deleteSelectedDriveFiles = async () => {
    const { confirm, listing, selection } = this.parts
    const isOwn = listing.conv === undefined
    const { length } = selection.snapshot().files
    const consequence = isOwn ? '个文件将移入回收站(7 天内可恢复)。' : '个文件将从群里移除。'
    const agreed = await confirm({
      title: tr(isOwn ? '删除选中的文件?' : '删除选中的群文件?'),
      message: counted(length, tr(consequence)),
      confirmText: tr('删除'),
      danger: true,
    })
    if (!agreed) return
    const remove = (file: DriveFile) => this.#takeAway(file, 'DELETE', this.#paths.file(file.id))
    await this.#withEachSelected(remove, '已停止:删除了 {done} 个文件,还有 {left} 个没有删除')
    await listing.loadDriveListing()
  }

  shareSelection = async (conv: string) => {
    const { desk, selection } = this.parts
    if (!(await this.#mayTellPlaces(selection.snapshot().files))) return
    const { files } = selection.snapshot()
    const isPhoto = (file: DriveFile) => isOf('image', file)
    // Photos go by way of the phone, which may take minutes; all else is there at once.
    const inOrder = [...files.filter((file) => !isPhoto(file)), ...files.filter(isPhoto)]
    const { end, share } = this.#sharing(inOrder, conv)
    desk.keep(tr('正在分享…'))
    const stopped = '已停止:分享了 {done} 个文件,还有 {left} 个没有分享'
    const { done, isWhole } = await this.#withEachSelected(share, stopped, inOrder)
    if (done > 0 && isWhole) desk.say(`${tr('已分享')} ${counted(done, tr('个文件到群'))}`)
    end()
  }

  /**
   * What fails stays selected, and stands there by its name until the next action. Whoever ends the selection meanwhile
   * stops after the file that is under way, and is told how far it went.
   */
  async #withEachSelected(
    act: (file: DriveFile) => Promise<Answer | undefined>,
    stopped: string,
    files = this.parts.selection.snapshot().files,
  ) {
    const { desk, selection } = this.parts
    if (selection.snapshot().isBusy) return { done: 0, isWhole: false }
    const work = selection.work()
    const told: string[] = []
    let done = 0
    let asked = 0
    for (const file of files) {
      if (work.isEnded()) break
      const answer = await act(file)
      // Its failure was seen and dismissed, or nobody is signed in any more and the others get no answer either.
      if (!answer) continue
      asked++
      if (answer.ok) {
        selection.release(file)
        done++
      } else told.push(`${file.name}: ${answer.error}`)
    }
    const left = files.length - asked
    if (work.isEnded() && left > 0) told.unshift(fillPlaceholders(tr(stopped), { done, left }))
    if (told.length === 0 && !work.isEnded()) selection.end()
    work.done()
    desk.keep(told.join('\n'))
    return { done, isWhole: told.length === 0 }
  }

  #ask = (method: string, path: string, body?: object) =>
    this.parts.signIn.ask(method, path, { as: 'oa', body })

  /** Asks for what makes something leave this place. Where the answer got lost, the place tells whether it has. */
  async #takeAway(item: DriveFile | DriveFolder, method: 'DELETE' | 'POST', path: string, body?: object) {
    const isGone = this.parts.listing.lookout()
    const answer = await this.#ask(method, path, body)
    if (!answer?.error) return answer
    const isDeleted = method === 'DELETE' && answer.status === 404
    const isDone = isDeleted || (isUncertain(answer) && (await isGone(item)))
    return isDone ? { ok: {} } : answer
  }

  /** Browsers repeat a request on a broken line: what the trash has no more may lie in the drive again. */
  async #isRestored({ id, name }: DriveFile | DriveFolder) {
    const answer = await this.#ask('GET', `${own.root}?${new URLSearchParams({ q: name })}`)
    const { files, folders } = readDriveReply(answer?.ok ?? {})
    return [...files, ...folders].some((item) => item.id === id)
  }

  async #change(item: DriveFile | DriveFolder, method: 'DELETE' | 'POST', path: string, success = '') {
    const request = `${method} ${path}`
    if (this.#running.has(request)) return
    this.#running.add(request)
    const answer = await this.#takeAway(item, method, path)
    const isDone =
      answer?.ok || (method === 'POST' && answer?.status === 404 && (await this.#isRestored(item)))
    this.#running.delete(request)
    if (!isDone) return this.#tellTrouble(answer)
    this.parts.desk.say(success)
    await this.parts.listing.loadDriveListing()
  }

  #tellTrouble(answer: Answer | undefined) {
    if (!answer?.error) return
    this.parts.desk.say(answer.error)
    // What isn't there any more may be so by this very request, which browsers repeat on a broken line.
    if (isUncertain(answer) || answer.status === 404) void this.parts.listing.loadDriveListing()
  }

  #confirms(title: string, { name }: DriveFile | DriveFolder, message: string, confirmText: string) {
    const question = { title: `${tr(title)}「${name}」?`, message: tr(message), confirmText, danger: true }
    return this.parts.confirm(question)
  }
}
