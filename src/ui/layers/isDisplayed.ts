/**
 * Whether the element is drawn at all. A hidden pane keeps its boxes, and only `checkVisibility` knows of it; browsers
 * that lack that hide their panes in another way.
 */
export const isDisplayed = (element: Element) =>
  // biome-ignore lint/plugin: it is looked for first.
  element.checkVisibility?.() ?? element.getClientRects().length > 0
