/*
 * Checks how a provider and a model's name become a reasoning capability, and what that capability
 * makes of a requested level. The first table goes through recognition by name, the second through
 * capabilities that the user imposes. Both take the capability from `getModelReasoningCapability`
 * and hand it on to the functions that normalize or describe it.
 */
import { expect, test } from 'vitest'
import type { ReasoningLevel } from '../records/settings'
import {
  getModelReasoningCapability,
  getReasoningCapabilitySummary,
  getReasoningStatusLabel,
  normalizeReasoningLevel,
} from './reasoning'

// Near misses matter here as much as matches: 'qwen3:8b' has a colon after the family name and can
// be toggled, 'qwen3-coder' goes on with a hyphen and can't. 'toString' stands for names that
// every object inherits, which mustn't count as providers.
test.each<[provider: string, model: string, asked: ReasoningLevel, given: ReasoningLevel, summary: string]>([
  ['openai', 'gpt-4o', 'high', 'off', '不支持推理'],
  ['openai', 'o3-mini', 'high', 'high', '关闭 / 低 / 中 / 高'],
  ['openai', ' GPT-5-mini ', 'off', 'off', '关闭 / 低 / 中 / 高'],
  ['anthropic', 'claude-sonnet-4', 'low', 'low', '关闭 / 低 / 中 / 高'],
  ['deepseek', 'DeepSeek-Reasoner', 'off', 'medium', '固定推理'],
  ['deepseek', 'deepseek-chat', 'low', 'off', '不支持推理'],
  ['gemini', 'gemini-2.5-flash', 'low', 'low', '关闭 / 低 / 中 / 高'],
  ['gemini', 'gemini-2.0-flash', 'low', 'off', '不支持推理'],
  ['ollama', '', 'low', 'off', '不支持推理'],
  ['ollama', 'qwen3:8b', 'low', 'medium', '仅开关'],
  ['sglang', 'deepseek-v3.1', 'off', 'off', '仅开关'],
  ['ollama', 'qwen3-coder', 'low', 'off', '不支持推理'],
  ['ollama', 'gpt-oss:20b', 'off', 'medium', '低 / 中 / 高'],
  ['openai', 'gpt-oss:20b', 'low', 'off', '不支持推理'],
  ['qwen', 'qwen3', 'low', 'off', '不支持推理'],
  ['toString', 'anything', 'low', 'off', '不支持推理'],
])('%s with the model "%s" turns the level %s into %s', (provider, model, asked, given, summary) => {
  const capability = getModelReasoningCapability(provider, model)
  // The summary depends on the capability alone, the level on both: a toggle turns 'low' into
  // 'medium', though its summary stays the same.
  expect(normalizeReasoningLevel(capability, asked)).toBe(given)
  expect(getReasoningCapabilitySummary(capability)).toBe(summary)
})

test.each<[Parameters<typeof getModelReasoningCapability>[2], ReasoningLevel, string | null]>([
  ['levels-required', 'off', '推理: medium'],
  ['levels-optional', 'off', null],
  ['levels-optional', 'high', '推理: high'],
  ['toggle', 'high', '推理已启用'],
  ['fixed', 'off', '固定推理'],
  ['none', 'high', null],
])('imposing %s on a model at level %s is shown as %s', (override, level, label) => {
  // By its name 'gpt-4o' has no reasoning, so whatever a row shows comes from the override.
  const capability = getModelReasoningCapability('openai', 'gpt-4o', override)
  expect(capability.source).toBe('manual')
  expect(getReasoningStatusLabel(capability, level)).toBe(label)
})
