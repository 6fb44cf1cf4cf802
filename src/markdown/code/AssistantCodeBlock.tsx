import { CodeBlock, type CodeProps } from './CodeBlock.tsx'
import { CodeBlockOrDiagram } from './CodeBlockOrDiagram.tsx'

/** Code of a reply, or the picture that it describes. */
export function AssistantCodeBlock({ code, language, isDiagram }: CodeProps & { isDiagram: boolean }) {
  const block = <CodeBlock code={code} language={language} />
  return isDiagram ? <CodeBlockOrDiagram lang={language} code={code} fallback={block} /> : block
}
