/*
 * Builds one HTML page as a string, with a figure for each entry of the record. The keys serve as
 * image addresses, so the page works where a server answers them. The background is switched by
 * CSS alone, without a script.
 */
import type { Drawing } from '../../src/static/drawings.ts'

/** A page with all pictures, on a light, dark or blue background, to compare their style. */
export function contactSheet(pictures: Record<string, Drawing>): string {
  // Art has a `width`, icons and portraits a `size`. The caption drops the common folder:
  // "/static/img/ico_home.png" becomes "ico_home.png".
  const figures = Object.entries(pictures).map(
    ([name, drawing]) =>
      `<figure><img src="${encodeURI(name)}" alt="" width="${'size' in drawing ? drawing.size : drawing.width}" loading="lazy">` +
      `<figcaption>${name.replace(/^\/static\/(img\/)?/, '')}</figcaption></figure>`,
  )
  // The values of the radio buttons must match those in the `:has()` rules. "light" has no rule,
  // since it uses the colours that `body` sets first.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Pictures</title>
<style>
  body { margin: 0; font: 11px/1.4 system-ui; background: var(--ground); color: var(--text); --ground: #f8f8f8; --text: #646f7e; }
  body:has([value='dark']:checked) { --ground: #16161c; --text: #a9adb8; }
  body:has([value='brand']:checked) { --ground: #0052ff; --text: #d5e3ff; }
  header { position: sticky; top: 0; padding: 12px 16px; background: var(--ground); z-index: 1; }
  label { margin-right: 16px; font-size: 14px; }
  main { display: flex; flex-wrap: wrap; gap: 20px 12px; padding: 8px 16px 32px; align-items: end; }
  figure { margin: 0; min-width: 92px; max-width: 400px; text-align: center; }
  img { display: block; margin: 0 auto 6px; }
</style>
<header>
  ${['light', 'dark', 'brand'].map((ground, i) => `<label><input type="radio" name="ground" value="${ground}"${i ? '' : ' checked'}> ${ground}</label>`).join('')}
  ${figures.length} pictures
</header>
<main>${figures.join('\n')}</main>
</html>`
}
