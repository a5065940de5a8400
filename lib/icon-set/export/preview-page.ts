import { escapeMarkup } from '@/lib/utils/escape-markup';

export interface PreviewPage {
  readonly title: string;
  readonly styleSheet?: string;
  /** In pixels. Columns are wide enough for images of this size. */
  readonly imageSide: number;
  /** CSS rules in addition to those of the grid. */
  readonly style?: string;
  /** Markup that is inserted before the visible content. */
  readonly definitions?: string;
  readonly figures: readonly { readonly image: string; readonly caption: string }[];
}

const MIN_COLUMN_WIDTH = 140;
/** Padding and border on both sides of an image. */
const FRAME = 34;

/** Writes a page that shows the icons of an archive, wherever it is unpacked. Images and captions are markup. */
export function writePreviewPage(preview: PreviewPage): Blob {
  const { title, styleSheet, imageSide, style = '', definitions = '', figures } = preview;
  const name = escapeMarkup(title);
  const link = styleSheet ? `<link rel="stylesheet" href="${styleSheet}">\n` : '';
  const column = Math.max(MIN_COLUMN_WIDTH, imageSide + FRAME);
  const items = figures.map(({ image, caption }) => `<figure>${image}<figcaption>${caption}</figcaption></figure>`);
  const page = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${name}</title>
${link}<style>
body{margin:32px;font:14px/1.5 system-ui,sans-serif;color:#1c1c1e;background:#fff}
main{display:grid;grid-template-columns:repeat(auto-fill,minmax(${column}px,1fr));gap:16px}
figure{margin:0;padding:16px;border:1px solid #d8d8dc;border-radius:8px;text-align:center;overflow-wrap:anywhere}
figcaption{margin-top:12px}
code{font-size:12px;color:#6b6b70}
${style}
</style>
</head>
<body>
${definitions}<h1>${name}</h1>
<main>
${items.join('\n')}
</main>
</body>
</html>
`;
  return new Blob([page], { type: 'text/html' });
}
