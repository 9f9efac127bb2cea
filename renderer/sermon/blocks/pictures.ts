import { Extension } from '@tiptap/core'
import type { Fragment, Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView, NodeView } from '@tiptap/pm/view'
import { decodeAddress } from '../../manuscript/pictures'
import { findNewestAddress, useNewAddresses } from '../../system/new-addresses'
import { fetchPicture, findPicture, isHeld, releasePictures } from '../picture-files'
import { change } from '../writing'

/** Shows pictures from where they are; the text keeps the addresses that the preacher gave. */
export const Pictures = Extension.create({
  name: 'pictures',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        nodeViews: { image: (node) => new Picture(node) },
        transformPasted: (slice, view) => {
          keepPasted(slice.content, view).catch((error) => console.warn('[sermon] pasted pictures:', error))
          return slice
        },
      },
    }),
  ],
})

/** What a word processor has put on the clipboard may be gone tomorrow: the text names copies that stay. */
async function keepPasted(content: Fragment, view: EditorView): Promise<void> {
  const addresses = new Set<string>()
  content.descendants(({ type, attrs }) => {
    if (type.name === 'image' && /^file:/i.test(attrs.src ?? '')) addresses.add(attrs.src)
  })
  for (const address of addresses) {
    const copy = await sermonDesk.keepPastedPicture(address)
    if (!copy || view.isDestroyed) continue
    const { doc, tr } = view.state
    doc.descendants(({ type, attrs }, position) => {
      if (type.name === 'image' && attrs.src === address) tr.setNodeAttribute(position, 'src', copy)
    })
    view.dispatch(tr.setMeta('addToHistory', false))
  }
}

/** Pictures that nobody has asked for yet. */
const waiting = new Set<() => void>()

class Picture implements NodeView {
  readonly dom = document.createElement('span')
  private readonly picture = document.createElement('img')
  private bringWanted = () => {}
  private isGone = false
  private readonly stopFollowing: () => void

  constructor({ attrs }: Node) {
    const src = attrs.src ?? ''
    this.dom.title = attrs.title ?? src
    this.picture.alt = attrs.alt ?? ''
    this.picture.addEventListener('error', () => this.tellMissing(src))
    this.dom.append(this.picture)
    this.stopFollowing = useNewAddresses.subscribe(() => this.show(src))
    if (!this.show(src)) void this.bring(src)
  }

  private async bring(address: string): Promise<void> {
    const isNew = await fetchPicture(address).catch((error) => console.warn('[sermon] picture:', error))
    // The pages may have been saved before it came, and the wall can't fetch it.
    if (isNew) change({})
    if (this.isGone || this.show(address)) return
    if (isHeld(address)) this.offer(address)
    else this.tellMissing(address)
  }

  /** One wish is enough for all pictures of the text. */
  private offer(address: string): void {
    const button = document.createElement('button')
    button.type = 'button'
    button.textContent = `显示来自网络的图片：${decodeAddress(address)}`
    button.addEventListener('click', () => {
      releasePictures()
      for (const bring of waiting) bring()
      waiting.clear()
    })
    this.dom.dataset.missing = ''
    this.dom.replaceChildren(button)
    this.bringWanted = () => {
      delete this.dom.dataset.missing
      this.dom.replaceChildren(this.picture)
      void this.bring(address)
    }
    waiting.add(this.bringWanted)
  }

  destroy(): void {
    this.isGone = true
    this.stopFollowing()
    waiting.delete(this.bringWanted)
  }

  /** What still lies on the web can't be shown. */
  private show(address: string): boolean {
    const place = findPicture(address)
    if (!place || /^https?:/i.test(place)) return false
    const newest = findNewestAddress(place)
    if (this.picture.src === newest) return true
    this.picture.src = newest
    // It may have been missing until now.
    delete this.dom.dataset.missing
    this.dom.replaceChildren(this.picture)
    return true
  }

  /** A slip in the address would leave an empty line here, and an empty wall on Sunday. */
  private tellMissing(address: string): void {
    this.dom.dataset.missing = ''
    this.dom.textContent = `图片无法显示：${decodeAddress(address)}`
  }
}
