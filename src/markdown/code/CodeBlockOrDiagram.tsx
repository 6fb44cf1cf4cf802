import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { DiagramFigure } from './DiagramFigure.tsx'
import { ImCodeBlock } from './ImCodeBlock.tsx'

interface Props {
  lang?: string
  code: string
  /** False where the source isn't complete. */
  diagram?: boolean
  /** Stands in for a diagram that can't be drawn. */
  fallback?: ReactNode
}

/** Code as it is, or the picture that it describes. */
export function CodeBlockOrDiagram({ lang, code, diagram = true, fallback }: Props) {
  const tr = useTr()
  const block = fallback ?? <ImCodeBlock lang={lang} code={code} />
  if (!diagram || lang?.toLowerCase() !== 'mermaid') return block
  return (
    <DiagramFigure
      source={code}
      fallback={block}
      labels={{
        diagram: tr('图表'),
        expand: tr('查看大图'),
        close: tr('关闭'),
        zoom: tr('缩放'),
        failed: tr('暂时无法显示图表，已保留源码'),
        loading: tr('正在绘制图表…'),
      }}
    />
  )
}
