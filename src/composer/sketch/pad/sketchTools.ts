/**
 * Lists the fixed choices for drawing that the panel offers, in the order it shows them. They are
 * literal constants, so the compiler knows each exact value.
 */
export const sketchTools = [
  { id: 'pen', label: '画笔' },
  { id: 'eraser', label: '橡皮' },
  { id: 'rect', label: '矩形' },
  { id: 'ellipse', label: '椭圆' },
  { id: 'arrow', label: '箭头' },
  { id: 'text', label: 'Aa 文字' },
] as const

/**
 * Taken from the list, so a tool added there widens this type too.
 */
export type SketchTool = (typeof sketchTools)[number]['id']

export const sketchColors = [
  { value: '#111111', label: '黑色' },
  { value: '#ff4d4d', label: '红色' },
  { value: '#ff9f1c', label: '橙色' },
  { value: '#3ddc84', label: '绿色' },
  { value: '#3d8bff', label: '蓝色' },
  { value: '#a855f7', label: '紫色' },
] as const

export const sketchWidths = [2, 4, 8, 16] as const
/** How much wider the eraser is than a pen. */
export const eraserFactor = 4
