interface FileChoice {
  /** As a file input takes it: "image/*,.pdf". */
  accept?: string
  multiple?: boolean
  /** Phones open their camera at once. */
  camera?: boolean
}

/**
 * Lets the user choose files with the browser's own dialog, which may hand them over long after it has closed. None when
 * it is closed without a choice; the oldest browsers don't tell of that, and nothing ever comes.
 */
export function chooseFiles({ accept = '', multiple = false, camera = false }: FileChoice = {}) {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple })
  if (camera) input.setAttribute('capture', 'environment')
  input.hidden = true
  document.body.append(input)
  return new Promise<File[]>((resolve) => {
    const settle = () => {
      resolve([...(input.files ?? [])])
      input.remove()
    }
    input.addEventListener('change', settle)
    input.addEventListener('cancel', settle)
    input.click()
  })
}

/** Lets the browser download what stands at the address, under this name. */
export function startDownload(url: string, name: string) {
  // Another site's file may be shown instead, which must not take the app's place.
  const target = /^https?:/i.test(url) ? '_blank' : ''
  const link = Object.assign(document.createElement('a'), {
    href: url,
    download: name,
    rel: 'noopener',
    target,
  })
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
}

const downloadStartMs = 30_000

/** Lets the browser download a file that the page holds. */
export function downloadBlob(blob: Blob, name: string) {
  // What has no type is taken for a text, and its name gets ".txt" where it has no ending.
  const file = blob.type ? blob : new Blob([blob], { type: 'application/octet-stream' })
  const url = URL.createObjectURL(file)
  startDownload(url, name)
  setTimeout(() => URL.revokeObjectURL(url), downloadStartMs)
}

/** Opens the browser's share sheet with the file; false where there is none for it. */
export async function shareInBrowser(file: File): Promise<boolean> {
  const payload = { files: [file] }
  if (!navigator.canShare?.(payload)) return false
  try {
    await navigator.share(payload)
    return true
  } catch (error) {
    // The tap that asked for it is too long ago, because the file had to be fetched first.
    if (error instanceof DOMException && error.name === 'NotAllowedError') return false
    throw error
  }
}
