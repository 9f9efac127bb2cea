import { getSingerSign } from '../program/sections'

interface SlideHeaderProps {
  readonly title: string
  /** from 0 */
  readonly slideIndex?: number
  readonly totalSlides?: number
}

/** In the top right corner: what is on, and how far along. */
export function SlideHeader({ title, slideIndex = 0, totalSlides = 0 }: SlideHeaderProps) {
  return (
    <div className="slide-corner slide-header-info">
      <span className="slide-header-title">{title}</span>
      {totalSlides > 1 && (
        <span className="slide-header-progress">
          {slideIndex + 1} / {totalSlides}
        </span>
      )}
    </div>
  )
}

/** In the top left corner: who sings this section. */
export function SingerLabel({ label }: { readonly label: string }) {
  return (
    <div className="slide-corner slide-singer-label">
      <span className="slide-singer-icon">{getSingerSign(label)}</span>
      <span className="slide-singer-name">{label}</span>
    </div>
  )
}
