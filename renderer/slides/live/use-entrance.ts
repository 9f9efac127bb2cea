import { type RefObject, useLayoutEffect } from 'react'
import type { Display } from './display-state'

/** A picture that takes longer comes when it comes: the operator has turned the page and must see it turn. */
const LONGEST_WAIT = 3000

/** The first picture of a large film is there some time before it can be seen. The old page lies under it until then. */
const FIRST_PICTURE_DRAWN = 200

/**
 * Lets the new page take the place of the old one, which stays until the pictures of the new one are there: a wall that
 * is empty between two photographs looks broken.
 */
export function useEntrance(
  canvas: RefObject<HTMLElement | null>,
  { current, exiting, hasEntered }: Display,
  isFilm: boolean,
  onEntered: (layerId: number) => void,
): void {
  const layerId = current?.id
  const isFirst = exiting === undefined
  useLayoutEffect(() => {
    if (layerId === undefined || hasEntered) return
    // The browser has to know how the new layer looks as it enters, or there is nothing to animate from. Asking for a
    // size makes it work that out at once; waiting until it has painted would cost two frames.
    void document.body.offsetWidth
    const enter = () => onEntered(layerId)
    if (isFilm) {
      const film = isFirst ? null : canvas.current?.querySelector<HTMLVideoElement>('.current video')
      return film ? whenItHasPicture(film, enter) : enter()
    }
    const pictures = [...(canvas.current?.querySelectorAll<HTMLImageElement>('.current img') ?? [])]
    if (pictures.length === 0) return enter()
    Promise.all(pictures.map(isLoaded)).then(enter)
    const timer = setTimeout(enter, LONGEST_WAIT)
    return () => clearTimeout(timer)
  }, [canvas, layerId, isFirst, isFilm, hasEntered, onEntered])
}

/** However long a slow drive takes: a film without a picture would be a black wall. */
function whenItHasPicture(film: HTMLVideoElement, enter: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  // One that has run, or stood, for a while goes to its place first.
  const enterSoon = () => {
    clearTimeout(timer)
    if (!film.seeking) timer = setTimeout(enter, FIRST_PICTURE_DRAWN)
  }
  if (film.readyState >= film.HAVE_CURRENT_DATA) enterSoon()
  else if (film.error || !film.src) enter()
  film.addEventListener('loadeddata', enterSoon)
  film.addEventListener('seeked', enterSoon)
  film.addEventListener('error', enter)
  return () => {
    clearTimeout(timer)
    film.removeEventListener('loadeddata', enterSoon)
    film.removeEventListener('seeked', enterSoon)
    film.removeEventListener('error', enter)
  }
}

/**
 * Decoded it needn't be. The browser does that before it moves either page, and at the size of the screen: to ask for it
 * here would decode a photograph at its full size first, which takes seconds on an old computer.
 */
async function isLoaded(picture: HTMLImageElement): Promise<void> {
  if (picture.complete) return
  await new Promise((done) => {
    for (const end of ['load', 'error']) picture.addEventListener(end, done, { once: true })
  })
}
