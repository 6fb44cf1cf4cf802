/** The key code of every key press that an input method takes. */
export const composingKeyCode = 229

/** An input method takes this key. WebKit tells it of the Enter that ends a word by the key code only. */
export const isComposingKey = ({ isComposing, keyCode }: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>) =>
  isComposing || keyCode === composingKeyCode
