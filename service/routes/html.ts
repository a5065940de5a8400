// Renders the service's few web pages.
import { Reply } from '../server/call';

const STYLE = `
body { font: 16px/1.5 system-ui, sans-serif; color: #1d2433; background: #f4f5f8; margin: 0; }
main { max-width: 24rem; margin: 15vh auto 0; padding: 2rem; background: #fff; border-radius: 16px; box-shadow: 0 8px 32px #1d24331a; }
h1 { font-size: 1.4rem; margin: 0 0 1rem; }
select, button { font: inherit; width: 100%; padding: .6rem .8rem; margin: 0 0 .8rem; border-radius: 8px; box-sizing: border-box; }
select { border: 1px solid #c9cedb; background: #fff; }
button { border: 0; background: #3d5afe; color: #fff; cursor: pointer; }
a { color: #3d5afe; }
`;

export interface Page {
  readonly title: string;
  /** Inserted as HTML, so untrusted values must have passed through `escapeHtml`. */
  readonly content?: string;
  readonly script?: string;
}

export const html = ({ title, content = '', script }: Page): Reply =>
  new Reply(
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title><style>${STYLE}</style></head>
<body><main><h1>${escapeHtml(title)}</h1>${content}</main>${script ? `<script type="module">${script}</script>` : ''}</body></html>`,
    // Prevents clickjacking by other sites.
    { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': "frame-ancestors 'none'" },
  );

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/** Serialises any value for use within a script element. */
export const toScriptValue = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c');
