import { Component, type ReactNode } from 'react'

interface PictureBoundaryProps {
  /** Changes with every page: the next one gets a fresh chance. */
  readonly page: unknown
  /** drawn when the page can't be */
  readonly fallback: () => ReactNode
  readonly children: ReactNode
}

interface PictureBoundaryState {
  readonly page: unknown
  readonly hasFailed: boolean
}

/** A page that can't be drawn must never show the congregation an error or an empty window. */
export class PictureBoundary extends Component<PictureBoundaryProps, PictureBoundaryState> {
  override state: PictureBoundaryState = { page: this.props.page, hasFailed: false }

  static getDerivedStateFromError(): Partial<PictureBoundaryState> {
    return { hasFailed: true }
  }

  static getDerivedStateFromProps({ page }: PictureBoundaryProps, state: PictureBoundaryState) {
    return page === state.page ? null : { page, hasFailed: false }
  }

  override componentDidCatch(error: unknown): void {
    console.error('[SlideDisplay] Page could not be drawn:', error)
  }

  override render(): ReactNode {
    return this.state.hasFailed ? this.props.fallback() : this.props.children
  }
}
