/*
 * Runs an arrangement in four steps, each needing the result of the one before: intent, search,
 * choice and assembly. One run counts at a time: activeRun holds its AbortController, a new run
 * aborts the one before, and each step checks its own run's signal when its work ends. Of the
 * model's answers only the list that the next step relies on is demanded; the other fields are
 * made presentable during assembly.
 */
import type {
  ArrangedSong,
  ArrangementAIConfig,
  ArrangementProgress,
  ArrangementRequest,
  ArrangementResult,
  ArrangementStep,
  SongDetail,
  SongInfo,
  WorshipTemplate,
} from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { getSongDetail, semanticSearchSongs } from '../library/song-service'
import { type Prompt, writeChoicePrompt, writeIntentPrompt } from './arrangement-prompts'
import { sermonAIChat } from './chat'
import { unwrapJson } from './unwrap-json'
import { getWorshipTemplate } from './worship-templates'

/**
 * Bounds both the details that are loaded one by one and the length of the second prompt.
 */
const MOST_CANDIDATES = 40
/**
 * Three questions ask for up to 60 hits; songs found more than once are merged before the cut to
 * 40.
 */
const HITS_PER_QUERY = 20
/**
 * The form in the prompt asks for no confidence here, so alternatives get this one.
 */
const CONFIDENCE_OF_ALTERNATIVES = 0.7

/** The model's reading of the request, with whatever else it has added. */
interface ArrangementIntent {
  readonly search_queries: readonly string[]
}

/**
 * The answer is merely cast to this type, so each field stays unknown until toText or Number has
 * settled it.
 */
interface PlannedSong {
  readonly song_id?: unknown
  readonly title?: unknown
  readonly reason?: unknown
  readonly confidence?: unknown
}

interface WorshipPlan {
  readonly worship_plan: readonly { readonly slot_id: string; readonly songs?: readonly PlannedSong[] }[]
  readonly overall_narrative?: unknown
  readonly alternatives?: readonly (PlannedSong & { readonly slot_id: string })[]
}

/** The one run that counts; an earlier one gives up as soon as it notices. */
let activeRun: AbortController | undefined

/**
 * Proposes the songs of a whole service: has the model read the request, searches the catalogue with its questions,
 * and has it choose among what was found.
 */
export async function startArrangement(
  request: ArrangementRequest,
  config: ArrangementAIConfig,
  onProgress: (progress: ArrangementProgress) => void,
): Promise<ArrangementResult> {
  // Comes before the template is looked up, so even a request that fails there ends the earlier
  // run.
  cancelArrangement()
  const run = new AbortController()
  activeRun = run
  const template = getWorshipTemplate(request.templateId)
  if (!template) throw new KnownFailure(say('template-missing', { id: request.templateId }))

  const completed: ArrangementStep[] = []
  // Reports the step, does its work and counts it as completed only if the work succeeded and the
  // run was not cancelled. The list is copied because it goes on growing after the report.
  const take = async <T>(currentStep: ArrangementStep, work: () => Promise<T>): Promise<T> => {
    onProgress({ currentStep, completedSteps: [...completed] })
    // Whatever becomes of a cancelled run, it ends as one: its window may be showing the next already.
    const result = await work().finally(() => checkRunning(run))
    completed.push(currentStep)
    return result
  }

  const intent = await take('intent', () => parseIntent(request, template, config))
  const found = await take('search', () => multiQuerySearch(intent.search_queries))
  // Loading may take up to forty calls, so the run is checked again before the model is asked.
  const { candidates, plan } = await take('arrange', async () => {
    const details = await loadCandidateDetails(found)
    checkRunning(run)
    return { candidates: details, plan: await arrangeSongs(intent, template, details, request, config) }
  })
  // The work itself is synchronous; async gives take the promise it needs and turns a throw into a
  // rejection.
  const result = await take('assemble', async () =>
    assembleResult(request, template, intent, plan, candidates),
  )
  onProgress({ currentStep: 'assemble', completedSteps: completed })
  // If a newer run has taken over, its controller has to stay, or it could no longer be cancelled.
  if (activeRun === run) activeRun = undefined
  return result
}

/** Takes effect between two steps: what has been asked of the model is answered first. */
export function cancelArrangement(): void {
  // Without an active run nothing happens. The run holds its own controller, so it still sees the
  // abort after the variable is cleared.
  activeRun?.abort()
  activeRun = undefined
}

function checkRunning({ signal }: AbortController): void {
  if (signal.aborted) throw new KnownFailure(say('arrangement-cancelled'))
}

async function parseIntent(
  request: ArrangementRequest,
  template: WorshipTemplate,
  config: ArrangementAIConfig,
): Promise<ArrangementIntent> {
  const intent = (await askForJson(writeIntentPrompt(request, template), config)) as ArrangementIntent
  // An answer of null ends with the same message. An empty list passes and leads to no candidates.
  if (!Array.isArray(intent?.search_queries)) throw new KnownFailure(say('ai-named-no-questions'))
  return intent
}

/** What several questions find counts for more; of equals the one found first. */
export async function multiQuerySearch(
  queries: readonly string[],
  topK = MOST_CANDIDATES,
  search: (query: string, count: number) => Promise<readonly SongInfo[]> = semanticSearchSongs,
): Promise<SongInfo[]> {
  const found = new Map<number, { readonly song: SongInfo; score: number }>()
  for (const query of queries) {
    // The questions come from the model unchecked, so an entry may be a number; String makes it
    // text.
    for (const [position, song] of (await search(String(query), HITS_PER_QUERY)).entries()) {
      const entry = found.get(song.id) ?? { song, score: 0 }
      // First place gives 1, second 1/2, third 1/3. A song that three questions find in third
      // place counts like one first place.
      entry.score += 1 / (position + 1)
      found.set(song.id, entry)
    }
  }
  // The map keeps the order of finding and sort is stable, which is what decides between equal
  // scores.
  return [...found.values()]
    .sort((one, other) => other.score - one.score)
    .slice(0, topK)
    .map(({ song }) => song)
}

async function loadCandidateDetails(found: readonly SongInfo[]): Promise<SongDetail[]> {
  const details: SongDetail[] = []
  for (const { id } of found) {
    const detail = await getSongDetail(id)
    // A song without details is left out; the others keep their order, best first, and are
    // numbered by it in the prompt.
    if (detail) details.push(detail)
  }
  return details
}

async function arrangeSongs(
  intent: ArrangementIntent,
  template: WorshipTemplate,
  candidates: readonly SongDetail[],
  { answerIn }: ArrangementRequest,
  config: ArrangementAIConfig,
): Promise<WorshipPlan> {
  const prompt = writeChoicePrompt(intent, template, candidates, answerIn)
  const plan = (await askForJson(prompt, config)) as WorshipPlan
  // Only the list is checked here; assembleResult copes with odd entries in it.
  if (!Array.isArray(plan?.worship_plan)) throw new KnownFailure(say('ai-arranged-no-songs'))
  return plan
}

/** The template's places with the model's songs. One that it made up stays, without words. */
export function assembleResult(
  request: ArrangementRequest,
  template: WorshipTemplate,
  intentJson: unknown,
  { worship_plan, alternatives, overall_narrative }: WorshipPlan,
  candidates: readonly SongDetail[],
): ArrangementResult {
  // A Map compares types too: 101 finds its song, while '101' finds none and is shown without
  // author and lyrics.
  const candidatesById = new Map<unknown, SongDetail>(candidates.map((song) => [song.id, song]))
  // A confidence passed in wins over the planned one. Otherwise 'high' becomes NaN and then 0.
  const toSong = (planned: PlannedSong, confidence?: number): ArrangedSong => {
    const candidate = candidatesById.get(planned.song_id)
    return {
      songId: typeof planned.song_id === 'number' ? planned.song_id : toText(planned.song_id),
      title: toText(planned.title),
      ...(candidate && { authorName: candidate.artistName ?? undefined, lyricsContent: candidate.lyrics }),
      reason: toText(planned.reason),
      confidence: confidence ?? (Number(planned.confidence) || 0),
    }
  }
  const nameOf = (part: { readonly name: string; readonly englishName: string }) =>
    request.answerIn === 'en' ? part.englishName : part.name
  // The template leads: its places appear in its order, with empty lists where the model named no
  // songs. If the model names a place twice, the first entry counts.
  return {
    request,
    templateName: nameOf(template),
    ...(overall_narrative ? { overallNarrative: toText(overall_narrative) } : {}),
    slots: template.slots.map(({ slotId, ...slot }) => ({
      slotId,
      slotName: nameOf(slot),
      songs: listOf(worship_plan.find((slot) => slot?.slot_id === slotId)?.songs).map((song) => toSong(song)),
      alternatives: listOf(alternatives)
        .filter(({ slot_id }) => slot_id === slotId)
        .map((song) => toSong(song, CONFIDENCE_OF_ALTERNATIVES)),
      checked: true,
    })),
    intentJson,
    createdAt: new Date().toISOString(),
  }
}

/** Models don't always keep to the form they were given. */
const listOf = <T>(value: readonly T[] | undefined): readonly T[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'object' && entry !== null) : []

/**
 * An object or null becomes '' and not '[object Object]' or 'null'.
 */
const toText = (value: unknown) => (['string', 'number'].includes(typeof value) ? String(value) : '')

async function askForJson({ system, user }: Prompt, config: ArrangementAIConfig): Promise<unknown> {
  const { providerId, apiKey, baseUrl, model } = config
  const reply = await sermonAIChat(
    {
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
      providerId,
      apiKey,
      baseUrl,
      model,
      reasoningLevel: 'off',
    },
    () => {},
  )
  // The chat's own words are passed on, so that a cause such as HTTP 500 reaches the caller.
  if (!reply.success) throw new KnownFailure({ message: reply.error, said: reply.said })
  try {
    return JSON.parse(unwrapJson(reply.content))
  } catch (error) {
    // The parse error stays attached as the cause.
    throw new KnownFailure(say('ai-answered-in-prose'), { cause: error })
  }
}
