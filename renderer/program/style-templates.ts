import type { PartialSlideStyle, TextShadow } from '../../bridge/records/style'

export interface StyleTemplate {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly style: PartialSlideStyle
}

const NO_SHADOW: TextShadow = { enabled: false, color: '#000000', blur: 0, offsetX: 0, offsetY: 0 }

/** Ready-made looks for a new output. */
export const STYLE_TEMPLATES: readonly StyleTemplate[] = [
  {
    id: 'classic',
    name: '经典',
    description: '白色文字，深色阴影',
    style: {
      text: {
        fontFamily: 'Microsoft YaHei',
        fontSize: 48,
        color: '#ffffff',
        textShadow: { enabled: true, color: 'rgba(0, 0, 0, 0.8)', blur: 4, offsetX: 2, offsetY: 2 },
      },
    },
  },
  {
    id: 'elegant',
    name: '雅致',
    description: '浅金色文字，优雅字体',
    style: {
      text: {
        fontFamily: 'KaiTi',
        fontSize: 52,
        color: '#f5e6c8',
        letterSpacing: 4,
        lineHeight: 1.8,
        textShadow: { enabled: true, color: 'rgba(0, 0, 0, 0.6)', blur: 6, offsetX: 2, offsetY: 2 },
      },
    },
  },
  {
    id: 'bold',
    name: '醒目',
    description: '大字体，粗描边',
    style: {
      text: {
        fontFamily: 'SimHei',
        fontSize: 64,
        color: '#ffffff',
        textStroke: { enabled: true, color: '#000000', width: 2 },
        textShadow: NO_SHADOW,
      },
    },
  },
  {
    id: 'minimal',
    name: '简约',
    description: '干净无阴影',
    style: {
      text: {
        fontFamily: 'Microsoft YaHei',
        fontSize: 44,
        color: '#ffffff',
        letterSpacing: 1,
        lineHeight: 1.5,
        textShadow: NO_SHADOW,
        textStroke: { enabled: false, color: '#000000', width: 0 },
      },
      layout: { paddingTop: 60, paddingBottom: 60, paddingLeft: 80, paddingRight: 80 },
    },
  },
  {
    id: 'warm',
    name: '温暖',
    description: '暖色调文字',
    style: {
      text: {
        fontFamily: 'Microsoft YaHei',
        fontSize: 48,
        color: '#fff8e7',
        textShadow: { enabled: true, color: 'rgba(139, 69, 19, 0.6)', blur: 5, offsetX: 2, offsetY: 2 },
      },
    },
  },
]

export const CANVAS_PRESETS = [
  { label: '16:9 (1920×1080)', width: 1920, height: 1080 },
  { label: '16:10 (1920×1200)', width: 1920, height: 1200 },
  { label: '4:3 (1024×768)', width: 1024, height: 768 },
  { label: '21:9 (2560×1080)', width: 2560, height: 1080 },
] as const
