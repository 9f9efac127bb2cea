/*
 * Builds whole HTML pages as strings and sends them under headers that let the browser load next
 * to nothing. A caller hands its content to `layout`, which sets it into a frame with style and
 * drawing inline, and passes the result to `sendPage`. The frame escapes the title but takes the
 * content as it is, so text from elsewhere has to go through `escapeText` before it becomes part
 * of the content.
 */
import type { Response } from 'express'

/**
 * Has to hold each character that the pattern in `escapeText` looks for: one that is missing here
 * would be found and put back unchanged.
 */
const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/**
 * Goes over the text once, so the ampersands it writes are not escaped again: `a < b & c` becomes
 * `a &lt; b &amp; c`. Use it once per text, because a second call would turn `&lt;` into
 * `&amp;lt;` and people would see the entity. Quotes are covered too, so the result also fits into
 * a quoted attribute, as with the label of the heading.
 */
export const escapeText = (text: string) =>
  text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character)

/** A page of ours for the browser; it works without scripts. `content` is HTML. */
export const layout = (
  texts: { readonly language: string; readonly title: string },
  content: string,
) => `<!doctype html>
<html lang="${texts.language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="dark light">
<title>${escapeText(texts.title)}</title>
<link rel="icon" href="data:image/svg+xml,${encodeURIComponent(MARK)}">
<style>${STYLE}</style>
</head>
<body>
<main>
  ${MARK}
  <h1 aria-label="${escapeText(texts.title)}"><span>Sel</span><span>vane</span></h1>
  ${content}
</main>
</body>
</html>`

/**
 * The policy forbids whatever it does not name, scripts included. Inline style is allowed for
 * `STYLE`, and `data:` images for the icon; a picture or font with an address of its own would
 * stay blocked until the policy names it. Forms may only go to the page's own origin, and no other
 * page can frame this one.
 */
export function sendPage(response: Response, page: string): void {
  response
    .set({
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src data:; form-action 'self'; base-uri 'none'; frame-ancestors 'none'",
      'Cache-Control': 'no-store',
      Vary: 'Accept-Language',
    })
    .send(page)
}

/**
 * Stands in the page as markup and, encoded, in the address of the icon. As an icon it is a
 * document of its own and needs the `xmlns`. In the page its ids `sky` and `beam` count among
 * those of the whole page, so content must not use them again.
 */
const MARK = `<svg class="mark" xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" width="72" height="72" aria-hidden="true"><defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#243140"/><stop offset="1" stop-color="#3e4d5c"/></linearGradient><linearGradient id="beam" x2="0" y2="1"><stop stop-color="#e6cf9f"/><stop offset=".5" stop-color="#b5a27f"/><stop offset="1" stop-color="#7a8ea6"/></linearGradient></defs><path fill="url(#sky)" d="M0 0h64v38H0z"/><path fill="#1c232e" d="M0 38h64v26H0z"/><path fill="#e4c78f" d="M15 38a17 17 0 0 1 34 0z"/><path fill="url(#beam)" d="M27.5 38h9L55 64H9z"/></svg>`

/**
 * The dark scheme sets the same names anew, so a colour that is to differ needs a value in both
 * blocks. `main` widens from 420 to 640 pixels by itself once the content holds an `article`.
 */
const STYLE = `
:root { --page: #ffffff; --card: #f7f7f7; --text: #1f1f1f; --dim: #666666; --edge: #8c8c8c; --glow: #f5e6cf;
  --link: #0a6fd0; --red: #cf1322; --green: #2b7a0b; --gold: #a3834c; --slate: #64798f }
@media (prefers-color-scheme: dark) {
  :root { --page: #1e1e1e; --card: #282828; --text: #e0e0e0; --dim: #a3a3a3; --edge: #6b6b6b; --glow: #473b30;
    --link: #4ba7ff; --red: #ff7875; --green: #73d13d; --gold: #bfa06a; --slate: #7a90a8 }
}
* { box-sizing: border-box; margin: 0; border-radius: 0 }
body { min-height: 100vh; display: grid; place-items: center; padding: 24px 16px; color: var(--text);
  background: radial-gradient(ellipse 90% 55% at 50% 100%, var(--glow), transparent) no-repeat var(--page);
  font: 14px/1.6 "Noto Sans SC Variable", "Noto Sans SC", "Noto Sans CJK SC", "PingFang SC", "Microsoft YaHei", sans-serif }
main { width: 100%; max-width: 420px; padding: 40px; background: var(--card); text-align: center }
.mark { display: block; margin: 0 auto 20px }
h1 { font-size: 28px; font-weight: 600; line-height: 1.4; letter-spacing: .02em }
h1 span:first-child { color: var(--gold) } h1 span:last-child { color: var(--slate) }
h2 { font-size: 20px; font-weight: 600; margin: 12px 0 4px }
p { text-wrap: balance }
.dim { color: var(--dim) } .note { font-size: 12px }
form { margin: 24px 0; text-align: left }
label { display: block; margin-bottom: 4px; font-weight: 500 }
input { width: 100%; height: 40px; padding: 0 12px; margin-bottom: 16px; font: inherit; color: inherit;
  background: var(--page); border: 1px solid var(--edge) }
.code { height: 56px; text-align: center; text-transform: uppercase; font-size: 28px; font-weight: 500; letter-spacing: .12em }
input[aria-invalid] { border-color: var(--red); margin-bottom: 4px }
.error { margin-bottom: 16px; color: var(--red) }
button { width: 100%; height: 40px; margin-top: 8px; border: 0; font: inherit; font-size: 16px; font-weight: 500;
  color: #fff; background: #0a6fd0; cursor: pointer; transition: background .15s ease-out }
button:hover { background: #0860b5 }
:focus-visible { outline: 2px solid #1890ff; outline-offset: 1px }
main:has(article) { max-width: 640px }
article { margin: 24px 0; text-align: left }
article h2 { font-size: 16px; margin: 24px 0 4px } article p { text-wrap: pretty }
article ul { padding-left: 20px }
nav { display: flex; flex-wrap: wrap; gap: 4px 24px; justify-content: center }
a { color: var(--link) }
.approved { margin-top: 24px }
.approved svg { fill: none; stroke: var(--green); stroke-width: 2.5 }
`
