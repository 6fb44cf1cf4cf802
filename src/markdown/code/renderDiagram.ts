import type { MermaidConfig } from 'mermaid'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'

const diagramSourceMaxChars = 12_000

const widestDiagram = 40_000
const knownKinds =
  /^\s*(?:flowchart|graph|sequenceDiagram|stateDiagram(?:-v2)?|classDiagram(?:-v2)?|erDiagram|gantt|pie|journey|mindmap|timeline)\b/i
/** A directive could switch off what the settings below forbid. */
const directive = /%%\s*\{/

export interface RenderedDiagram {
  url: string
  width: number
  height: number
}

let diagramRenderCounter = 0
const inTurn = oneAfterAnother()

/** Draws a diagram as a picture. The page shows it as an image only, never as markup. */
export async function renderDiagram(
  source: string,
  colors: MermaidConfig['themeVariables'] = {},
): Promise<RenderedDiagram> {
  if (source.length > diagramSourceMaxChars || !knownKinds.test(source) || directive.test(source)) {
    throw new Error('Unsupported diagram')
  }
  const { initialize, render } = await import('mermaid')
  const id = `tovra-mermaid-${++diagramRenderCounter}`
  const { svg } = await inTurn(async () => {
    // Between two diagrams the page gets time for everything else.
    await new Promise((resolve) => setTimeout(resolve))
    initialize({
      startOnLoad: false,
      securityLevel: 'strict',
      suppressErrorRendering: true,
      maxTextSize: diagramSourceMaxChars,
      maxEdges: 150,
      // A plan without weekends is counted day by day, however far away its end is.
      limits: { maxLayoutWork: 50_000 },
      flowchart: { useMaxWidth: false, padding: 8, nodeSpacing: 32, rankSpacing: 36 },
      theme: 'base',
      themeVariables: colors,
    })
    return render(id, source)
  })
  const size = diagramSize(svg)
  return { url: URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' })), ...size }
}

/** Throws for what is no picture or no sensible one. */
function diagramSize(svg: string) {
  const root = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement
  if (root.localName !== 'svg') throw new Error('Invalid diagram image')
  const [, , width = 0, height = 0] = root.getAttribute('viewBox')?.trim().split(/\s+/).map(Number) ?? []
  if (!(width > 0 && width <= widestDiagram)) throw new Error('Invalid diagram width')
  return { width, height }
}
