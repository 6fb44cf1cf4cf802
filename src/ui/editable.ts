const untypedInputs = new Set([
  'button',
  'checkbox',
  'color',
  'file',
  'hidden',
  'image',
  'radio',
  'range',
  'reset',
  'submit',
])

/** Whether the keyboard comes up for a form element. */
const takesTyping = (element: Element) =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !untypedInputs.has(element.type))

const editableText = ['true', '', 'plaintext-only'].map((value) => `[contenteditable="${value}"]`).join()

/** Whether the element, when focused, brings up the on-screen keyboard. */
export const isEditableElement = (element: Element | null): element is HTMLElement =>
  element !== null && (takesTyping(element) || element.closest(editableText) !== null)
