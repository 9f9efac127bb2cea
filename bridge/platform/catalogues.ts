import { boolean, minValue, number, optional, pipe } from 'valibot'
import type { ResourceMetadata, StylePreset } from '../records'
import { told } from '../say'
import { maybeLongText, record, text } from './fields'
import { del, get, post } from './route'

interface Catalogue<Entry> {
  /** rises whenever the catalogue says something else */
  readonly version: number
  readonly catalog: readonly Entry[]
}

/** A background that the platform offers to everybody who is signed in. */
export interface PublishedBackground {
  readonly id: string
  readonly type: 'image' | 'video'
  readonly filename: string
  readonly downloadUrl: string
  readonly thumbnailUrl: string
  readonly checksum: string
  readonly size: number
  readonly metadata: Partial<ResourceMetadata>
  readonly stylePresets: readonly StylePreset[]
}

const PRESETS = '/api/published-backgrounds/:backgroundId/style-presets'

const pixels = pipe(number(told('canvas-wrong')), minValue(1, told('canvas-wrong')))

export const publishedBackgrounds = {
  list: get('/api/published-backgrounds/catalog').answers<Catalogue<PublishedBackground>>(),
  presets: get(PRESETS).answers<{ readonly presets: readonly StylePreset[] }>(),
  /** One of the same name is replaced, and each canvas size has one default. */
  savePreset: post(PRESETS, {
    name: text,
    description: maybeLongText,
    is_default: optional(boolean(), false),
    canvas_width: pixels,
    canvas_height: pixels,
    style_config: record,
  }).answers<StylePreset>(),
  deletePreset: del(`${PRESETS}/:presetId`),
}

interface BibleEntry {
  readonly code: string
  readonly filename: string
  /** a path on the web service */
  readonly downloadUrl: string
  readonly checksum: string
  readonly size: number
  readonly chineseName?: string
  readonly englishName?: string
  readonly language?: string
  readonly scope?: string
  readonly bookCount?: number
}

/** Bible versions that a program can fetch, whoever uses it. */
export const bibles = {
  manifest: get('/api/resource-manifest').answers<{ readonly bible: { readonly catalogVersion: number } }>(),
  list: get('/api/bible/catalog').answers<Catalogue<BibleEntry>>(),
}
