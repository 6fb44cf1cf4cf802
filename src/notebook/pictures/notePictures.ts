import { pictureTypeOf } from '#media/capture/imagePayload.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import type { HttpAuth } from '#relay/link.ts'
import { ByteBudgetLru } from '#shared/ByteBudgetLru.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'
import { showToast } from '#ui/layers/toast.ts'
import { notebookTr } from '../notebookTr.ts'
import { attachmentId } from '../notes/links.ts'
import type { NotebookRequest } from '../store/notebookRequest.ts'
import { encodeForNote } from './encodeForNote.ts'
import { keptPictures } from './keptPictures.ts'

const path = '/app/notebook/attachments'
const isId = (id: unknown): id is string => typeof id === 'string' && attachmentId.test(id)

/** Addresses of pictures that were seen lately, apart for each notebook. */
const seen = new WeakMap<NotebookRequest, ByteBudgetLru<string>>()

function seenThrough(request: NotebookRequest) {
  let pictures = seen.get(request)
  if (!pictures) {
    pictures = new ByteBudgetLru({ sizeOf: (address) => address.length, budgetBytes: 24 * 1024 * 1024 })
    seen.set(request, pictures)
  }
  return pictures
}

/** Lets the user choose a picture for a note, and tells why one can't be read. */
export async function pickNoteImage(): Promise<File | undefined> {
  const { items } = await openMediaPicker({
    entry: 'notebook',
    kinds: 'image',
    single: true,
    confirm: '完成',
    fullHint: '',
  })
  try {
    const read = await items[0]?.readFile()
    if (!read || read.ok) return read?.file
    const reason = mediaFailureText(read.reason, 1, read.detail) ?? mediaFailureText('read_failed')
    if (reason) showToast(reason)
    return undefined
  } finally {
    for (const item of items) item.release()
  }
}

/** Whether a picture may stay on the phone: those of locked notes don't. */
type MayKeep = () => boolean

interface UploadOptions {
  /** Lets the relay convert what this phone can't read. */
  auth?: HttpAuth | null
  mayKeep?: MayKeep
}

/** Keeps a picture at the relay, made small enough to get there in time. */
export async function uploadNoteImage(
  request: NotebookRequest,
  file: File,
  { auth, mayKeep }: UploadOptions = {},
) {
  const picture = await encodeForNote(file, auth)
  if (!picture) throw new Error(mediaFailureText('decode_failed'))
  const { mediaType: type, dataBase64: data } = picture
  const name = file.name.replace(/\s+/g, ' ').trim() || notebookTr('图片')
  const { id } = await request('POST', path, { name, type, data })
  if (!isId(id)) throw new Error(notebookTr('图片上传失败'))
  seenThrough(request).set(id, addressOf(type, data))
  await keep(id, base64ToBytes(data), mayKeep)
  return { id, name }
}

/** An address that shows a picture of a note. What was seen once is there without a network, too. */
export async function loadNoteAttachment(request: NotebookRequest, id: string, mayKeep?: MayKeep) {
  const known = seenThrough(request).get(id)
  if (known) return known
  const kept = await keptPictures.get(`/${id}`)
  const data = kept ? await blobToBase64(await kept.blob()) : (await request('GET', `${path}/${id}`)).data
  const bytes = typeof data === 'string' && base64ToBytes(data)
  const type = bytes && pictureTypeOf(bytes)
  if (!type) throw new Error(notebookTr('图片暂无法加载'))
  if (!kept) await keep(id, bytes, mayKeep)
  const address = addressOf(type, data as string)
  seenThrough(request).set(id, address)
  return address
}

const addressOf = (type: string, data: string) => `data:${type};base64,${data}`

/** Without room on the phone it is fetched again the next time. */
async function keep(id: string, bytes: Uint8Array<ArrayBuffer>, mayKeep: MayKeep = () => true) {
  if (mayKeep()) await keptPictures.put(`/${id}`, new Blob([bytes]), {}).catch(() => {})
}
