/*
 * Checks how catalogue entries, database rows and shipped summary items are brought into one form,
 * and what becomes of their missing, empty or unreadable parts. The inputs are built in memory and
 * cast to the full types, so a test states just the fields it is about.
 */
import { expect, test } from 'vitest'
import type { CloudResource } from '../../bridge/records'
import {
  cloudResourceToBackgroundResource,
  getDefaultTextColors,
  mergeResourceMetadata,
  normalizeResourceMetadata,
  parseCloudBaseMetadata,
  rowToResource,
  summaryItemToResource,
} from './records'
import type { ResourceRow } from './user-db'

/**
 * A picture that isn't downloaded yet. The given `fields` come last and replace the defaults.
 */
const published = (fields: Partial<CloudResource> = {}) =>
  ({
    id: 'c1',
    resourceType: 'background-image',
    filename: 'lake.jpg',
    downloadStatus: 'available',
    metadataJson: JSON.stringify({ name: 'Lake', overallScore: 0 }),
    ...fields,
  }) as CloudResource

test.each([
  [
    'a picture and a score alone tell nothing',
    { thumbnailUrl: 'https://x/t.png', overallScore: 9 },
    undefined,
  ],
  [
    'a name is enough, and a score of 0 is none',
    { name: 'Lake', overallScore: 0 },
    { nameEn: 'Lake', overallScore: 5 },
  ],
  ['empty lists are no keywords', { searchKeywords: [], textColors: [] }, undefined],
])('of a catalogue entry %s', (_name, entry, expected) => {
  const { metadata } = parseCloudBaseMetadata(JSON.stringify(entry))
  if (expected) expect(metadata).toMatchObject({ ...expected, metadataSource: 'imported' })
  else expect(metadata).toBeUndefined()
})

test('spoilt stored texts count as missing', () => {
  expect(parseCloudBaseMetadata('{"thumbnailUrl":')).toEqual({})
  const resource = cloudResourceToBackgroundResource(
    published({ metadataJson: 'x', userMetadataJson: 'x', stylePresetsJson: 'x' }),
  )
  // Whether there is an override depends on its text being there, not on its being readable, so a
  // spoilt one can still be reset.
  expect(resource).toMatchObject({ hasMetadataOverride: true, canResetMetadata: true })
  expect(resource).not.toHaveProperty('metadata')
  expect(resource).not.toHaveProperty('stylePresets')
})

test('presets are read in both ways in which the platform writes them', () => {
  const styleConfig = { text: { fontSize: 64 } }
  const preset = { id: '7', name: '大字', isDefault: true, canvasWidth: 1280, canvasHeight: 720, styleConfig }
  // The same preset in the other spelling: the number 7 has to become the text `7`, the 1 true,
  // and the null background has to vanish for both to be equal.
  const written = {
    preset_id: 7,
    name: '大字',
    is_default: 1,
    canvas_width: 1280,
    canvas_height: 720,
    style_config: { ...styleConfig, background: null },
  }
  const stylePresetsJson = JSON.stringify([preset, written, null, { id: 'bare' }])
  const { stylePresets } = cloudResourceToBackgroundResource(published({ stylePresetsJson }))
  // The null entry is dropped, so four entries give three and the bare one comes last.
  expect(stylePresets?.slice(0, 2)).toEqual([preset, preset])
  expect(stylePresets?.slice(2)).toMatchObject([{ id: 'bare', styleConfig: {} }])
})

test("the user's metadata lies over the catalogue's, side by side in the safe zone", () => {
  const base = normalizeResourceMetadata(
    {
      nameZh: '湖',
      keywordsZh: ['水'],
      overlayConfig: { color: '#112233' },
      contentArea: { safeZone: { left: '20%' } },
    },
    'imported',
  )
  // An empty list is a value and replaces `['水']`. In the safe zone, `top` comes from the
  // override, `left` from the base and `right` from the defaults. The override names no source, so
  // `imported` stays.
  const merged = mergeResourceMetadata(base, { keywordsZh: [], contentArea: { safeZone: { top: '30%' } } })
  expect(merged).toMatchObject({
    nameZh: '湖',
    keywordsZh: [],
    metadataSource: 'imported',
    overlayConfig: { color: '#112233', opacity: 0 },
    contentArea: { safeZone: { top: '30%', right: '10%', left: '20%' } },
  })
})

// Without stored colours a user row gets an empty list, not the default colours; the missing score
// becomes the default 5.
test.each([
  ['none', undefined],
  ['manual', { textColors: [], overallScore: 5, contentArea: { recommendedPlacement: '' } }],
] as const)('a user background with the metadata source %s', (metadata_source, metadata) => {
  const row = { id: 'user:image:1', type: 'image', width: 0, season: '', metadata_source } as ResourceRow
  const resource = rowToResource(row)
  if (metadata) expect(resource.metadata).toMatchObject(metadata)
  else expect(resource).not.toHaveProperty('metadata')
  // A width of 0 and an empty season are left out altogether, not passed on as values.
  expect(resource).not.toHaveProperty('width')
  expect(resource).not.toHaveProperty('season')
})

test("a shipped video's picture lies beside it", () => {
  // The ending is swapped whatever its letter case. The cast is needed because the item lacks
  // required fields such as `name`.
  const item = { file: 'Mist.MOV', textColors: getDefaultTextColors(), overlay: {}, contentArea: {} }
  expect(summaryItemToResource(item as never, 'video')).toMatchObject({
    id: 'builtin:video:Mist.MOV',
    localPath: 'video/Mist.MOV',
    thumbnailPath: 'video/Mist.png',
  })
})
