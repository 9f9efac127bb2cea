import type { DevicePageTexts } from './device-page-texts'

export interface FormState {
  readonly code: string
  readonly email: string
  readonly name: string
  readonly errors: { readonly code?: string; readonly email?: string; readonly name?: string }
}

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}
const escapeText = (text: string) => text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character)

export function approvalForm(texts: DevicePageTexts, { code, email, name, errors }: FormState): string {
  // The first thing that still needs the person gets the cursor.
  const focus =
    errors.code || !code ? 'code' : errors.email || !email ? 'email' : errors.name || !name ? 'name' : ''

  const field = (id: 'code' | 'email' | 'name', value: string, attributes: string) => {
    const error = errors[id]
    return `
      <label for="${id}">${escapeText(texts[id])}</label>
      <input id="${id}" name="${id}" value="${escapeText(value)}" required ${attributes}
        ${focus === id ? 'autofocus' : ''} ${error ? `aria-invalid="true" aria-describedby="${id}-error"` : ''}>
      ${error ? `<p class="error" id="${id}-error" role="alert">${escapeText(error)}</p>` : ''}`
  }

  return layout(
    texts,
    `<p class="dim">${escapeText(texts.intro)}</p>
    <form method="post" action="/device">
      ${field('code', code, 'class="code" autocomplete="off" autocapitalize="characters" spellcheck="false" maxlength="20"')}
      ${field('email', email, 'type="email" autocomplete="email" maxlength="254"')}
      ${field('name', name, 'autocomplete="name" maxlength="60"')}
      <button ${focus ? '' : 'autofocus'}>${escapeText(texts.approve)}</button>
    </form>
    <p class="dim note">${escapeText(texts.note)}</p>`,
  )
}

export function approvedMessage(texts: DevicePageTexts): string {
  return layout(
    texts,
    `<div class="approved" role="status">
      <svg viewBox="0 0 24 24" width="40" height="40" aria-hidden="true"><path d="M4 12.5 9.5 18 20 6.5"/></svg>
      <h2>${escapeText(texts.approvedTitle)}</h2>
      <p class="dim">${escapeText(texts.approvedText)}</p>
    </div>`,
  )
}

const layout = (texts: DevicePageTexts, content: string) => `<!doctype html>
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

const MARK = `<svg class="mark" xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" width="72" height="72" aria-hidden="true"><defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#243140"/><stop offset="1" stop-color="#3e4d5c"/></linearGradient><linearGradient id="beam" x2="0" y2="1"><stop stop-color="#e6cf9f"/><stop offset=".5" stop-color="#b5a27f"/><stop offset="1" stop-color="#7a8ea6"/></linearGradient></defs><path fill="url(#sky)" d="M0 0h64v38H0z"/><path fill="#1c232e" d="M0 38h64v26H0z"/><path fill="#e4c78f" d="M15 38a17 17 0 0 1 34 0z"/><path fill="url(#beam)" d="M27.5 38h9L55 64H9z"/></svg>`

const STYLE = `
:root { --page: #ffffff; --card: #f7f7f7; --text: #1f1f1f; --dim: #666666; --edge: #8c8c8c; --glow: #f5e6cf;
  --blue: #0a6fd0; --red: #cf1322; --green: #2b7a0b; --gold: #a3834c; --slate: #64798f }
@media (prefers-color-scheme: dark) {
  :root { --page: #1e1e1e; --card: #282828; --text: #e0e0e0; --dim: #a3a3a3; --edge: #6b6b6b; --glow: #473b30;
    --red: #ff7875; --green: #73d13d; --gold: #bfa06a; --slate: #7a90a8 }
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
.approved { margin-top: 24px }
.approved svg { fill: none; stroke: var(--green); stroke-width: 2.5 }
`
