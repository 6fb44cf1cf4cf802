interface Options {
  /** Watches the container's own size too. */
  observeContainer?: boolean
}

/** Calls back when a direct child of the container changes its size; the answer ends it. */
export function observeChildResizes(
  container: Element,
  onResize: () => void,
  { observeContainer = false }: Options = {},
) {
  if (!globalThis.ResizeObserver) return () => {}
  const sizes = new ResizeObserver(onResize)
  const children = new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes } of changes) {
      for (const node of removedNodes) if (node instanceof Element) sizes.unobserve(node)
      for (const node of addedNodes) {
        if (node instanceof Element && node.parentNode === container) sizes.observe(node)
      }
    }
  })
  if (observeContainer) sizes.observe(container)
  for (const child of container.children) sizes.observe(child)
  children.observe(container, { childList: true })
  return () => {
    children.disconnect()
    sizes.disconnect()
  }
}
