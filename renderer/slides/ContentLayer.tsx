import { type CSSProperties, type ReactNode, type TransitionEventHandler, useContext, useRef } from 'react'
import { CanvasContext, LineLengthContext } from './canvas'
import { useFittedText } from './fitting/fit-text'
import './slide.css'

export interface LayerProps {
  /** "current" or "prev" where layers change places; absent in previews */
  readonly className?: string
  /** laid over the layer's own properties; normally those of its transition */
  readonly inlineStyle?: CSSProperties
  /** also called for what ends inside the layer */
  readonly onTransitionEnd?: TransitionEventHandler<HTMLElement>
  /** One key keeps one element across redraws. */
  readonly layerKey?: string | number
}

interface ContentLayerProps extends LayerProps {
  readonly type: string
  readonly pageKind?: string
  readonly layout: CSSProperties
  /** between its paddings, in px */
  readonly lineLength: number
  /** whatever changes with the text, to fit it again */
  readonly text: unknown
  readonly children: ReactNode
}

/** The frame of everything that is drawn as text over a background. */
export function ContentLayer({ layerKey, ...props }: ContentLayerProps) {
  return <Layer key={layerKey} {...props} />
}

function Layer({
  type,
  pageKind,
  layout,
  lineLength,
  text,
  className,
  inlineStyle,
  onTransitionEnd,
  children,
}: ContentLayerProps) {
  const ref = useRef<HTMLDivElement>(null)
  const { widgets } = useContext(CanvasContext)
  useFittedText(ref, text, widgets)
  return (
    <div
      ref={ref}
      className={className ? `slide-content-layer ${className}` : 'slide-content-layer'}
      data-type={type}
      data-layout={pageKind}
      style={{ ...layout, ...inlineStyle }}
      onTransitionEnd={onTransitionEnd}
    >
      <LineLengthContext value={lineLength}>{children}</LineLengthContext>
    </div>
  )
}
