import { memo, type TransitionEvent, useCallback, useMemo } from 'react'
import type { ProjectionData } from '../../bridge/records/payload'
import {
  getTransitionStyles,
  type LayerState,
  SermonSlideRenderer,
  SingerLabel,
  SlideContentRenderer,
  SlideHeader,
} from '../slides'
import type { SlideLayer } from './display-state'
import { VideoLayer } from './VideoLayer'

const PICTURE_NAMES: Readonly<Record<string, string>> = {
  ppt: 'PPT Slide',
  pdf: 'PDF Page',
  image: 'Image Page',
}

interface PageLayerProps {
  readonly layer: SlideLayer
  readonly state: LayerState
  readonly toUrl: (path: string) => string
  readonly onExited: (layerId: number) => void
}

/** One page, from its entrance to its exit. */
export const PageLayer = memo(function PageLayer({ layer, state, toUrl, onExited }: PageLayerProps) {
  const { id, data } = layer
  const transition = data.style?.transition
  const inlineStyle = useMemo(() => getTransitionStyles(transition, state), [transition, state])
  const onTransitionEnd = useCallback(
    ({ target, currentTarget, propertyName }: TransitionEvent<HTMLElement>) => {
      // Points and progress bars inside the layer end transitions too.
      if (target === currentTarget && propertyName === 'opacity') onExited(id)
    },
    [id, onExited],
  )
  const frame = {
    className: state === 'exiting' ? 'prev' : 'current',
    onTransitionEnd: state === 'exiting' ? onTransitionEnd : undefined,
  }
  switch (data.type) {
    case 'video':
      // Shown at once; only its exit is a transition.
      return (
        <VideoLayer
          {...frame}
          style={state === 'exiting' ? inlineStyle : undefined}
          data={data}
          toUrl={toUrl}
        />
      )
    case 'ppt':
    case 'pdf':
    case 'image':
      return (
        <div
          {...frame}
          className={`slide-content-layer picture-layer ${frame.className}`}
          data-type={data.type}
          style={inlineStyle}
        >
          <PageHeader data={data} />
          {data.content && (
            <img src={toUrl(data.content)} alt={PICTURE_NAMES[data.type]} decoding="sync" draggable={false} />
          )}
        </div>
      )
    case 'sermon':
      return (
        <SermonSlideRenderer
          {...frame}
          layerKey={id}
          inlineStyle={inlineStyle}
          data={{ ...data, type: 'sermon' }}
        />
      )
    default:
      return (
        <SlideContentRenderer
          {...frame}
          layerKey={id}
          inlineStyle={inlineStyle}
          type={data.type}
          title={data.title}
          content={data.content}
          style={data.style}
          headerInfo={data.type === 'lyrics' && data.title && <PageHeader data={data} />}
          singerLabel={
            data.type === 'lyrics' && data.sectionLabel && <SingerLabel label={data.sectionLabel} />
          }
        />
      )
  }
})

function PageHeader({ data }: { readonly data: ProjectionData }) {
  const { type, title, slideIndex, totalSlides = 0 } = data
  if (type !== 'lyrics' && totalSlides <= 1) return null
  return <SlideHeader title={title} slideIndex={slideIndex} totalSlides={totalSlides} />
}
