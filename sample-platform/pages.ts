/*
 * Wraps a piece of markup in one fixed document, with the logo and the styles, and returns it as a
 * finished reply. The title is escaped during the wrapping while the body goes in untouched, so
 * the escaping function is exported for callers that put single values into a body.
 */
import { Reply } from './http';

/**
 * Null and undefined give an empty text, while 0 and false keep theirs. Both kinds of quotes are
 * covered, so the result also fits into a quoted attribute. Escape a value once only: `<` becomes
 * `&#60;`, and a second pass would turn that into `&#38;#60;`, which readers would see as code.
 */
export const escapeHtml = (text: unknown): string =>
  String(text ?? '').replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** A page of the platform's own web site. `body` is markup: whatever it holds from outside must have been escaped. */
export function page(title: string, body: string, status = 200): Reply {
  // With `no-store` the browser keeps no copy, so a later visit asks the server again.
  return new Reply(
    status,
    `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <title>${escapeHtml(title)}</title>
  <link rel="icon" href="/pictures/logo.svg" />
  <link rel="stylesheet" href="/fonts.css" />
  <style>
    * { box-sizing: border-box; }
    body { margin: 0 auto; max-width: 26rem; padding: 2rem 1.25rem; font: 1rem/1.5 var(--font, system-ui), sans-serif; color: #333; background: #eef4f1; }
    main { padding: 1.5rem; border-radius: 0.75rem; background: #fff; box-shadow: 0 1px 4px #0002; }
    h1 { margin: 0 0 1rem; font-size: 1.35rem; }
    a { color: #137d58; }
    img.logo { display: block; width: 3.5rem; margin: 0 auto 1rem; }
    img.cover { width: 8rem; border-radius: 0.5rem; }
    label { display: block; margin-bottom: 1rem; font-weight: 600; }
    input, select { display: block; width: 100%; margin-top: 0.25rem; padding: 0.7rem; border: 1px solid #999; border-radius: 0.5rem; font: inherit; background: #fff; }
    button, a.button { display: block; width: 100%; margin-top: 0.75rem; padding: 0.75rem; border: 1px solid #137d58; border-radius: 0.5rem; font: inherit; font-weight: 600; text-align: center; text-decoration: none; color: #fff; background: #137d58; cursor: pointer; }
    a.button { color: #137d58; background: #fff; }
    .error { padding: 0.6rem 0.8rem; border-radius: 0.5rem; color: #8c1d18; background: #fdecea; }
    .note { font-size: 0.875rem; color: #666; }
  </style>
  <img class="logo" src="/pictures/logo.svg" alt="" />
  <main>${body}</main>
</html>`,
    { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
  );
}
