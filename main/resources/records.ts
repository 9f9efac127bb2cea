/*
 * Turns shipped summary items, user rows and cloud entries into the one `BackgroundResource` form,
 * and holds the rules for completing and merging their metadata. Catalogue text goes through
 * `parseCloudBaseMetadata`, which fills it up with defaults; the text of the user or of a space is
 * parsed as an incomplete record, and `mergeResourceMetadata` lays it over that. User rows are
 * read column by column and take no part in this merging. The functions share no state, though
 * converting a cloud video may look on disk for its thumbnail.
 */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { readStyle } from '../../bridge/checks/read-program'
import type {
  BackgroundResource,
  CloudResource,
  MetadataSource,
  ResourceContentArea,
  ResourceMetadata,
  ResourceOverlay,
  ResourceTextColor,
  ResourceType,
  StylePreset,
} from '../../bridge/records'
import { getVideoThumbnailPath } from '../../bridge/resource-paths'
import { getCloudResourceDir } from './resource-paths'
import type { ResourceRow } from './user-db'

/** One shipped background, as the `summary.json` beside it tells of it. */
export interface BuiltinSummaryItem {
  /**
   * Together with the type this makes up the id. `getResourceMetadata` looks an item up by this
   * exact name and takes the first match.
   */
  readonly file: string
  readonly name: string
  readonly chineseName: string
  readonly searchKeywords?: readonly string[]
  readonly chineseSearchKeywords?: readonly string[]
  readonly textColors: readonly ResourceTextColor[]
  readonly overlay: Omit<ResourceOverlay, 'blurRecommend'>
  readonly contentArea: ResourceContentArea
  readonly overallScore: number
  readonly notes: string
  readonly imageWidth: number
  readonly imageHeight: number
  readonly fileSize: number
}

/** Metadata of which any part may be missing, also inside the overlay, the content area and its safe zone. */
export type IncompleteMetadata = Partial<Omit<ResourceMetadata, 'overlayConfig' | 'contentArea'>> & {
  readonly overlayConfig?: Partial<ResourceOverlay>
  readonly contentArea?: Partial<Omit<ResourceContentArea, 'safeZone'>> & {
    readonly safeZone?: Partial<ResourceContentArea['safeZone']>
  }
}

/** What the catalogue keeps of a published background; the names are those of the shipped summaries. */
type CatalogueEntry = Partial<Omit<BuiltinSummaryItem, 'overlay' | 'contentArea'>> & {
  readonly thumbnailUrl?: string
  readonly overlay?: Partial<ResourceOverlay>
  readonly contentArea?: IncompleteMetadata['contentArea']
}

/**
 * A function and not a constant, so each caller gets a list of its own and a change to one can't
 * reach another.
 */
export const getDefaultTextColors = (): ResourceTextColor[] => [
  { hex: '#FFFFFF', label: 'Heading', chineseLabel: '标题' },
  { hex: '#F0F0F0', label: 'Body', chineseLabel: '正文' },
  { hex: '#FFD700', label: 'Accent', chineseLabel: '强调' },
  { hex: '#CCCCCC', label: 'Subtle Accent', chineseLabel: '微妙强调' },
]

export const getDefaultResourceMetadata = (metadataSource: MetadataSource = 'manual'): ResourceMetadata => ({
  nameZh: '',
  nameEn: '',
  keywordsZh: [],
  keywordsEn: [],
  textColors: getDefaultTextColors(),
  overlayConfig: { recommended: false, color: '#000000', opacity: 0, brightnessAdjust: 0 },
  contentArea: {
    safeZone: { top: '10%', right: '10%', bottom: '10%', left: '10%' },
    recommendedPlacement: '',
  },
  overallScore: 5,
  usageNotes: '',
  metadataSource,
})

/** Completes what is missing with the defaults; what is there stays, an empty list too. */
export function normalizeResourceMetadata(
  metadata: IncompleteMetadata,
  metadataSource: MetadataSource = 'manual',
): ResourceMetadata {
  // The parameter only sets the default source: a `metadataSource` inside `metadata` is laid over
  // it and wins.
  return layMetadataOver(getDefaultResourceMetadata(metadataSource), metadata)
}

/** What a cloud background shows: the catalogue's metadata, changed by what the user has stored here. */
export function mergeResourceMetadata(
  base: ResourceMetadata | undefined,
  override: IncompleteMetadata | undefined,
): ResourceMetadata | undefined {
  // A background without any metadata stays without, so it can be told from one that holds just
  // default values.
  if (!base && !override) return undefined
  // With an override alone, the defaults serve as the base and are marked `imported`. That mark
  // stays unless the override names a source of its own.
  const merged = layMetadataOver(base ?? getDefaultResourceMetadata('imported'), override ?? {})
  return normalizeResourceMetadata(merged, merged.metadataSource)
}

function layMetadataOver(base: ResourceMetadata, metadata: IncompleteMetadata): ResourceMetadata {
  // Null and undefined count as missing, while 0, an empty text or an empty list replaces what the
  // base has.
  const { overlayConfig, contentArea } = metadata
  // The order matters. `present(metadata)` also brings in the incomplete overlay and content area,
  // so their merged forms must come after it. The safe zone is merged a level deeper still: laying
  // `{ top: '30%' }` over four sides of 10% changes the top and keeps the other three.
  return {
    ...base,
    ...present(metadata),
    overlayConfig: { ...base.overlayConfig, ...present(overlayConfig) },
    contentArea: {
      ...base.contentArea,
      ...present(contentArea),
      safeZone: { ...base.contentArea.safeZone, ...present(contentArea?.safeZone) },
    },
  }
}

export function parseCloudBaseMetadata(metadataJson: string | null): {
  thumbnailUrl?: string
  metadata?: ResourceMetadata
} {
  const entry = parseRecord<CatalogueEntry>(metadataJson)
  // Callers take the answer apart at once, so an unreadable entry gives an empty record and not
  // undefined.
  if (!entry) return {}
  const { thumbnailUrl, chineseName, name, notes, overallScore } = entry
  const { chineseSearchKeywords, searchKeywords, textColors } = entry
  // A score or an overlay alone says nothing of the picture.
  const tells = [chineseName, name, chineseSearchKeywords, searchKeywords, notes, textColors]
  // `length` serves texts and lists alike, so an empty name and an empty keyword list both tell
  // nothing. The thumbnail address is still passed on.
  if (!tells.some((field) => field?.length)) return present({ thumbnailUrl })

  // The score uses `||` where the other fields use `??`: a 0 in the catalogue stands for no score
  // and becomes 5. The overlay and the content area may be incomplete or missing here, as
  // normalizing fills them up.
  const metadata = normalizeResourceMetadata(
    {
      nameZh: chineseName ?? '',
      nameEn: name ?? '',
      keywordsZh: chineseSearchKeywords ?? [],
      keywordsEn: searchKeywords ?? [],
      textColors: textColors ?? getDefaultTextColors(),
      overlayConfig: entry.overlay,
      contentArea: entry.contentArea,
      overallScore: overallScore || 5,
      usageNotes: notes ?? '',
    },
    'imported',
  )
  return present({ thumbnailUrl, metadata })
}

/**
 * The field names are those of `ResourceMetadata`, not those of the catalogue, and no defaults are
 * added. The result has to be merged before it can be shown.
 */
export const parseUserOverrideMetadata = (metadataJson: string | null) =>
  parseRecord<IncompleteMetadata>(metadataJson)

type Editable = Pick<BackgroundResource, 'source' | 'downloadStatus' | 'hasMetadataOverride'>

/**
 * `storeOverride` demands the same download status before it writes, so the two conditions have to
 * change together.
 */
export const canEditResourceMetadata = ({ source, downloadStatus }: Editable) =>
  source === 'user' || (source === 'cloud' && downloadStatus === 'downloaded')

/**
 * The strict comparison makes an absent flag count as no override.
 */
export const canResetResourceMetadata = ({ source, hasMetadataOverride }: Editable) =>
  source === 'cloud' && hasMetadataOverride === true

export function summaryItemToResource(item: BuiltinSummaryItem, type: ResourceType): BackgroundResource {
  const { file, overlay, contentArea } = item
  const { recommended, color, opacity, brightnessAdjust } = overlay
  const { safeZone, recommendedPlacement } = contentArea
  // The path is relative, such as `video/Mist.MOV`, whose thumbnail is then `video/Mist.png`. A
  // picture serves as its own thumbnail.
  const localPath = `${type}/${file}`
  // The summary item holds no dates, so both times are those of this call and differ from one
  // conversion to the next.
  const now = Date.now()
  // `getResourceMetadata` splits this id at the colons again, so the order of its parts must stay
  // as it is.
  return {
    id: `builtin:${type}:${file}`,
    packageId: 'builtin',
    filename: file,
    type,
    localPath,
    thumbnailPath: type === 'video' ? getVideoThumbnailPath(localPath) : localPath,
    size: item.fileSize,
    width: item.imageWidth,
    height: item.imageHeight,
    metadata: {
      nameZh: item.chineseName,
      nameEn: item.name,
      keywordsZh: item.chineseSearchKeywords ?? [],
      keywordsEn: item.searchKeywords ?? [],
      textColors: item.textColors.map(({ hex, label, chineseLabel }) => ({ hex, label, chineseLabel })),
      overlayConfig: present({
        recommended,
        color,
        opacity,
        brightnessAdjust,
        reasoning: overlay.reasoning,
      }),
      contentArea: present({ safeZone, recommendedPlacement, reasoning: contentArea.reasoning }),
      overallScore: item.overallScore,
      usageNotes: item.notes,
      metadataSource: 'imported',
    },
    createdAt: now,
    updatedAt: now,
    isFavorite: false,
    isUserResource: false,
    source: 'builtin',
  }
}

/**
 * Optional columns go through `filled`, so a width of 0 or an empty text gives an absent field.
 * `isFavorite` is plain false here because the marks live in the `favorites` table; the row isn't
 * asked about them.
 */
export function rowToResource(row: ResourceRow): BackgroundResource {
  return {
    id: row.id,
    packageId: row.package_id,
    filename: row.filename,
    type: row.type,
    localPath: row.local_path,
    ...filled({
      thumbnailPath: row.thumbnail_path,
      mimeType: row.mime_type,
      size: row.size,
      checksum: row.checksum,
      season: row.season,
      purpose: row.purpose,
      tags: parseJson<string[]>(row.tags),
      width: row.width,
      height: row.height,
      duration: row.duration,
      metadata: readRowMetadata(row),
    }),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    isFavorite: false,
    isUserResource: true,
    source: 'user',
    canEditMetadata: true,
    canResetMetadata: false,
    hasMetadataOverride: false,
  }
}

function readRowMetadata(row: ResourceRow): ResourceMetadata | undefined {
  const source = row.metadata_source
  // Without a source the row counts as having no metadata, whatever its other columns hold.
  if (!source || source === 'none') return undefined
  const standard = getDefaultResourceMetadata(source)
  // The overlay and the content area come whole, either from their column or from the defaults;
  // they aren't merged part by part as in `layMetadataOver`. A stored score of 0 gives way to the
  // default 5.
  return {
    nameZh: row.name_zh ?? '',
    nameEn: row.name_en ?? '',
    keywordsZh: parseJson(row.keywords_zh) ?? [],
    keywordsEn: parseJson(row.keywords_en) ?? [],
    textColors: parseJson(row.text_colors) ?? [],
    overlayConfig: parseJson(row.overlay_config) ?? standard.overlayConfig,
    contentArea: parseJson(row.content_area) ?? standard.contentArea,
    overallScore: row.overall_score || standard.overallScore,
    usageNotes: row.usage_notes ?? '',
    metadataSource: source,
    ...filled({
      recommendedGlass: parseJson<ResourceMetadata['recommendedGlass']>(row.recommended_glass),
      recommendedTextStyle: parseJson<ResourceMetadata['recommendedTextStyle']>(row.recommended_text_style),
    }),
  }
}

export function cloudResourceToBackgroundResource(resource: CloudResource): BackgroundResource {
  // `background-video` gives `video`; a type with any other ending is treated as a picture.
  const type: ResourceType = resource.resourceType.endsWith('video') ? 'video' : 'image'
  const { thumbnailUrl, metadata: base } = parseCloudBaseMetadata(resource.metadataJson)
  // What the people of a space say about a background is written as the editor has it, and not as the catalogue does.
  const own = resource.userMetadataJson ?? (resource.spaceId ? resource.metadataJson : null)
  // The user's own text takes the place of the space's and isn't laid over it. Where both exist,
  // the space's text is read only in the catalogue's form, as the base.
  const metadata = mergeResourceMetadata(base, parseUserOverrideMetadata(own))
  const { downloadStatus } = resource
  // Both rights checks and the answer use this one record, so the flags shown and the rights
  // derived from them can't differ.
  const rights = {
    source: 'cloud',
    downloadStatus,
    hasMetadataOverride: !!resource.userMetadataJson,
  } as const
  // Only a video that isn't downloaded and has a thumbnail address is worth a look on disk. If no
  // file is found there, the address is used.
  const hasOwnThumbnail = type === 'video' && downloadStatus !== 'downloaded' && thumbnailUrl
  return {
    id: resource.id,
    packageId: 'cloud',
    filename: resource.filename,
    type,
    localPath: resource.localPath ?? '',
    ...filled({
      thumbnailPath: (hasOwnThumbnail && findCloudThumbnail(resource.filename)) || thumbnailUrl,
      size: resource.size,
      checksum: resource.checksum,
      season: metadata?.season,
      purpose: metadata?.purpose,
      metadata,
      spaceId: resource.spaceId,
      stylePresets: readStylePresets(parseJson(resource.stylePresetsJson)),
    }),
    createdAt: resource.createdAt,
    updatedAt: resource.updatedAt,
    isFavorite: false,
    isUserResource: false,
    ...rights,
    downloadUrl: resource.downloadUrl,
    canEditMetadata: canEditResourceMetadata(rights),
    canResetMetadata: canResetResourceMetadata(rights),
  }
}

type ListedPreset = Readonly<Record<string, unknown>>

/** A list of presets as the platform gives it; nothing when it is no list. */
export function readStylePresets(listed: unknown): StylePreset[] | undefined {
  if (!Array.isArray(listed)) return undefined
  // `typeof null` is `object` too, hence the second test; a null entry would otherwise throw at
  // the first field read.
  return listed.filter((preset) => typeof preset === 'object' && preset !== null).map(readStylePreset)
}

/** The platform writes the same fields in two ways. */
function readStylePreset(listed: ListedPreset): StylePreset {
  const description = listed.description as string | undefined
  // `??` goes on to the other spelling only at null or undefined, so `isDefault: false` stands
  // even beside `is_default: 1`. Ids become text: a `preset_id` of 7 gives `7`, and a missing id
  // gives an empty text.
  return {
    id: String(listed.id ?? listed.presetId ?? listed.preset_id ?? ''),
    name: String(listed.name ?? ''),
    ...(description && { description }),
    isDefault: Boolean(listed.isDefault ?? listed.is_default),
    canvasWidth: Number(listed.canvasWidth ?? listed.canvas_width),
    canvasHeight: Number(listed.canvasHeight ?? listed.canvas_height),
    styleConfig: present(readStyle(listed.styleConfig ?? listed.style_config)) as StylePreset['styleConfig'],
  }
}

/** The thumbnail of a published video, if it was fetched already. The name comes from outside. */
function findCloudThumbnail(videoName: string): string | undefined {
  // `a/b.mp4` has the base name `b.mp4`; the two differ, so the search ends before a folder part
  // gets into the path.
  if (basename(videoName) !== videoName) return undefined
  const path = join(getCloudResourceDir('background-video'), getVideoThumbnailPath(videoName))
  // A path that doesn't end in `.png` isn't taken for a thumbnail, even if such a file exists.
  return path.endsWith('.png') && existsSync(path) ? path : undefined
}

/** What can't be read counts as missing: one spoilt record must not hide the whole library. */
function parseJson<T>(json: string | null | undefined): T | undefined {
  if (!json) return undefined
  try {
    // The JSON text `null` becomes undefined as well, so callers meet one kind of absence only.
    return JSON.parse(json) ?? undefined
  } catch {
    return undefined
  }
}

function parseRecord<T extends object>(json: string | null): T | undefined {
  const value = parseJson<T>(json)
  // Numbers, texts and lists are valid JSON but no records. Null needs no test of its own, as
  // `parseJson` has already turned it into undefined.
  return typeof value === 'object' && !Array.isArray(value) ? value : undefined
}

/**
 * The two helpers below aren't interchangeable. `filled` drops 0, false and empty texts and suits
 * database columns; `present` drops only null and undefined and suits metadata, where an overlay
 * opacity of 0 has to survive. Both keep empty lists.
 */
type Filled<T> = { [Name in keyof T]?: NonNullable<T[Name]> }

/** Without the fields that hold nothing: an empty column is an absent field. */
const filled = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Filled<T>

/** Without the fields that are missing; 0, false and empty texts stay. */
const present = <T extends object>(record: T | undefined) =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => value != null)) as T
