import { memo, type TransitionEvent, useCallback, useMemo } from 'react'
import type { ProjectionData } from '../../../bridge/records/payload'
import type { CanvasSize } from '../../program/canvas'
import { fitStyle } from '../../program/margins'
import { CanvasContext } from '../canvas'
import { QuietImage } from '../QuietImage'
import { SermonSlideRenderer } from '../SermonSlideRenderer'
import { SlideContentRenderer } from '../SlideContentRenderer'
import { SingerLabel, SlideHeader } from '../SlideHeader'
import { getTransitionStyles, type LayerState } from '../transition'
import type { SlideLayer } from './display-state'
import { VideoLayer } from './VideoLayer'

const PICTURE_NAMES: Readonly<Record<string, string>> = {
  ppt: 'PPT Slide',
  pdf: 'PDF Page',
  image: 'Image Page',
}

/** Where an output finds what a page shows. */
export interface Addresses {
  readonly toUrl: (path: string) => string
  /** for films, where they have addresses of their own */
  readonly toFilmUrl?: (path: string) => string
}

interface PageLayerProps {
  readonly layer: SlideLayer
  readonly state: LayerState
  /** the page before the current one, which stays as it is until that one can be seen */
  readonly isPrevious: boolean
  readonly canvas: CanvasSize
  /** made for no canvas of its own */
  readonly isForAny: boolean
  readonly addresses: Addresses
  readonly isPhone: boolean
  readonly onExited: (layerId: number) => void
}

/** One page, from its entrance to its exit. */
export const PageLayer = memo(function PageLayer(props: PageLayerProps) {
  const { canvas, layer, isForAny } = props
  const { widgets } = layer.data
  const ground = useMemo(() => ({ ...canvas, widgets }), [canvas, widgets])
  const fitted = useMemo(() => (isForAny ? fitLayer(layer, canvas) : layer), [isForAny, layer, canvas])
  return (
    <CanvasContext value={ground}>
      <Page {...props} layer={fitted} />
    </CanvasContext>
  )
})

const fitLayer = ({ id, data }: SlideLayer, canvas: CanvasSize): SlideLayer => ({
  id,
  data: { ...data, style: data.style && fitStyle(data.style, canvas) },
})

function Page({ layer, state, isPrevious, addresses, isPhone, onExited }: PageLayerProps) {
  const { id, data } = layer
  const { toUrl, toFilmUrl = toUrl } = addresses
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
    className: isPrevious ? 'prev' : 'current',
    onTransitionEnd: state === 'exiting' ? onTransitionEnd : undefined,
  }
  // A phone says what is missing; the church only sees the background.
  const Picture = isPhone ? 'img' : QuietImage
  switch (data.type) {
    case 'video':
      // On the wall a film is there at once with its first picture, and only its exit is a transition.
      return (
        <VideoLayer
          {...frame}
          style={isPhone || state === 'exiting' ? inlineStyle : undefined}
          isAwaited={!isPhone && state === 'entering'}
          data={data}
          isSilent={isPhone}
          toUrl={toFilmUrl}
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
            <Picture
              src={toUrl(data.content)}
              alt={PICTURE_NAMES[data.type]}
              decoding="sync"
              draggable={false}
            />
          )}
        </div>
      )
    case 'sermon': {
      const { sermonImagePath: path } = data
      // The manuscript names its pictures by the addresses that they have on this computer.
      const sermonImagePath = isPhone && path ? toUrl(path) : path
      return (
        <SermonSlideRenderer
          {...frame}
          layerKey={id}
          inlineStyle={inlineStyle}
          data={{ ...data, type: 'sermon', sermonImagePath }}
        />
      )
    }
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
            data.type === 'lyrics' &&
            !isPhone &&
            data.sectionLabel && <SingerLabel label={data.sectionLabel} />
          }
        />
      )
  }
}

function PageHeader({ data }: { readonly data: ProjectionData }) {
  const { type, title, slideIndex, totalSlides = 0 } = data
  if (type !== 'lyrics' && totalSlides <= 1) return null
  return <SlideHeader title={title} slideIndex={slideIndex} totalSlides={totalSlides} />
}
