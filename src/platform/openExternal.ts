/** Shows a page in the browser, outside the app. */
export const openExternal = (url: string) => void window.open(url, '_blank', 'noopener')
