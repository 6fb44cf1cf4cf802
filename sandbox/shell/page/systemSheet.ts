/** What can be typed in; its value is always what stands there. */
export interface Field {
  label: string
  value: string
  isSecret?: boolean
}

export interface Sheet {
  title: string
  /** Shown below the title, one line each. */
  lines?: readonly string[]
  picture?: Blob
  /** The address of a page that shows in it. */
  page?: string
  /**
   * Typing changes these objects in place, so the caller reads the values from its own fields
   * after the sheet has closed.
   */
  fields?: readonly Field[]
  /**
   * The pressed button's text is the answer, so the texts have to differ from each other.
   */
  buttons: readonly string[]
  /** Closes it. */
  until?: AbortSignal
}

const style = `
  dialog { box-sizing: border-box; width: min(100%, 30rem); max-width: none; margin: auto auto 0; border: 0;
    border-radius: 1rem 1rem 0 0; padding: 1.25rem; font: 1rem/1.5 system-ui; color-scheme: light dark;
    background: Canvas; color: CanvasText }
  dialog::backdrop { background: rgb(0 0 0 / 40%) }
  h2 { margin: 0 0 .25rem; font-size: 1.1rem }
  p { margin: 0; overflow-wrap: anywhere; opacity: .75 }
  iframe { display: block; width: 100%; height: 60vh; margin-top: .75rem; border: 0; background: #fff }
  label { display: block; margin-top: .5rem }
  input { display: block; box-sizing: border-box; width: 100%; padding: .4rem; font: inherit }
  img { display: block; max-width: 100%; max-height: 40vh; margin: .75rem auto 0 }
  button { display: block; width: 100%; min-height: 3rem; margin-top: .75rem; border: 0; border-radius: .75rem;
    font: inherit; background: color-mix(in srgb, CanvasText 10%, Canvas); color: inherit }
`

/** A sheet as the phone's system would lay it over the app, out of the reach of the app's own styles. */
export function showSheet({
  title,
  lines = [],
  picture,
  page,
  fields = [],
  buttons,
  until,
}: Sheet): Promise<string | undefined> {
  const host = document.createElement('played-phone')
  // The shadow root works both ways: the page's style rules don't reach in, and the bare selectors
  // of this style don't leak out.
  const root = host.attachShadow({ mode: 'open' })
  const dialog = document.createElement('dialog')
  dialog.setAttribute('aria-label', title)
  dialog.append(element('h2', title), ...lines.map((line) => element('p', line)))
  // Stays undefined without a picture, which also skips the release at the end.
  const address = picture && URL.createObjectURL(picture)
  if (address) dialog.append(Object.assign(new Image(), { src: address, alt: '' }))
  if (page) dialog.append(Object.assign(document.createElement('iframe'), { src: page, title }))
  dialog.append(...fields.map(inputFor))
  root.append(element('style', style), dialog)
  // Attached beside the body rather than in it, and before showModal, which throws for a dialog
  // outside the document.
  document.documentElement.append(host)

  return new Promise((resolve) => {
    for (const text of buttons) {
      const button = element('button', text)
      // Closing with a text sets the dialog's returnValue, which the close listener reads.
      button.addEventListener('click', () => dialog.close(text))
      dialog.append(button)
    }
    // Each way out ends here, be it a button, Escape or the abort signal, so the host and the
    // picture's address are given up in one place.
    dialog.addEventListener('close', () => {
      host.remove()
      if (address) URL.revokeObjectURL(address)
      // Without a button the returnValue is an empty string, which becomes undefined for the
      // caller.
      resolve(dialog.returnValue || undefined)
    })
    dialog.showModal()
    until?.addEventListener('abort', () => dialog.close())
  })
}

function inputFor(field: Field) {
  const label = element('label', field.label)
  const input = Object.assign(document.createElement('input'), {
    value: field.value,
    type: field.isSecret ? 'password' : 'text',
  })
  input.addEventListener('input', () => {
    // Writes each change back at once, so the field is up to date whichever way the sheet closes.
    field.value = input.value
  })
  // An input inside its label belongs to it without needing an id.
  label.append(input)
  return label
}

/**
 * Set as textContent, so markup in a title or line shows as plain characters.
 */
const element = (name: string, text: string) =>
  Object.assign(document.createElement(name), { textContent: text })
