import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { decodeAddress } from '../../manuscript/pictures'
import { fetchPicture, findPicture } from '../picture-files'

/** Shows pictures from where they are; the text keeps the addresses that the preacher gave. */
export const Pictures = Extension.create({
  name: 'pictures',
  addProseMirrorPlugins: () => [new Plugin({ props: { nodeViews: { image: (node) => new Picture(node) } } })],
})

class Picture implements NodeView {
  readonly dom = document.createElement('span')
  private readonly picture = document.createElement('img')

  constructor({ attrs }: Node) {
    const src = attrs.src ?? ''
    this.dom.title = attrs.title ?? src
    this.picture.alt = attrs.alt ?? ''
    this.picture.addEventListener('error', () => this.tellMissing(src))
    this.dom.append(this.picture)
    if (!this.show(src)) void this.bring(src)
  }

  private async bring(address: string): Promise<void> {
    await fetchPicture(address).catch((error) => console.warn('[sermon] picture:', error))
    if (!this.show(address)) this.tellMissing(address)
  }

  /** What still lies on the web can't be shown. */
  private show(address: string): boolean {
    const place = findPicture(address)
    if (!place || /^https?:/i.test(place)) return false
    this.picture.src = place
    return true
  }

  /** A slip in the address would leave an empty line here, and an empty wall on Sunday. */
  private tellMissing(address: string): void {
    this.dom.dataset.missing = ''
    this.dom.textContent = `图片无法显示：${decodeAddress(address)}`
  }
}
