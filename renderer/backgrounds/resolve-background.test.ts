/*
 * Runs one small library through the lookup by id, by path and by file name, in that order of
 * preference. Each row gives a background and the id of the record expected, or undefined where
 * nothing may match.
 */
import { expect, test } from 'vitest'
import type { BackgroundConfig, BackgroundResource } from '../../bridge/records'
import { resolveBackgroundResource } from './resolve-background'

/**
 * The file name is taken from the path, so records in different folders can share one.
 */
const resource = (id: string, localPath: string, more: Partial<BackgroundResource> = {}) =>
  ({
    id,
    localPath,
    type: 'image',
    filename: localPath.split('/').at(-1),
    createdAt: 1,
    updatedAt: 1,
    ...more,
  }) as BackgroundResource

/**
 * The records clash on purpose: the two hills differ in `updatedAt`, the two lakes only in
 * presets, and the film shares its path with a picture, so only type or id can separate them.
 */
const library = [
  resource('shipped', 'image/Sunrise.jpg'),
  resource('old', '/a/hill.jpg'),
  resource('new', '/b/hill.jpg', { updatedAt: 2 }),
  resource('plain', '/c/lake.jpg'),
  resource('styled', '/d/lake.jpg', { stylePresets: [{}] as never }),
  resource('film', 'image/Sunrise.jpg', { type: 'video' }),
]

test.each<[string, BackgroundConfig | null, string | undefined]>([
  ['a full path of another computer', { type: 'image', path: 'C:\\Res\\image\\sunrise.jpg' }, 'shipped'],
  ['the end of a name', { type: 'image', path: 'rise.jpg' }, undefined],
  ['the id, whatever its type', { type: 'image', path: 'x', resourceId: 'film' }, 'film'],
  ['an id that has gone', { type: 'image', path: 'image/Sunrise.jpg', resourceId: 'gone' }, 'shipped'],
  ['a file name alone: the record changed last', { type: 'image', path: '/z/hill.jpg' }, 'new'],
  ['of equals the one with presets', { type: 'image', path: '/z/lake.jpg' }, 'styled'],
  ['a file name in other letters', { type: 'image', path: '/z/Hill.JPG' }, undefined],
  ['a picture for a video', { type: 'video', path: '/a/hill.jpg' }, undefined],
  ['a colour', { type: 'color', color: '#000000', resourceId: 'old' }, undefined],
  ['no background', null, undefined],
])('%s', (_name, background, id) => {
  expect(resolveBackgroundResource(background, library)?.id).toBe(id)
})
