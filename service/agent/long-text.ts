// A long response with all kinds of Markdown, and with HTML and links that a page must neither run nor follow.

const PARTS = [
  '## How to choose an icon\n\nA good icon has **one clear shape**, *few* colours and `enough` contrast. ',
  '\n\n1. Draw the idea\n2. Remove what is not needed\n   - details below a pixel\n   - words\n3. Look at it from afar\n',
  '\n| size | used for | scale |\n|---:|:---|:---:|\n| 16 | tabs | 1x |\n| 180 | home screens | 3x |\n| 1024 | stores | 1x |\n',
  '\n```ts\nconst sizes = [16, 32, 180, 1024];\nfor (const size of sizes) draw(size, "<icon>");\n```\n',
  '\n> Simple is hard.\n\n<b onclick="alert(1)">Raw</b> <script>alert(1)</script><img src="x" onerror="alert(1)">\n',
  '\n![from elsewhere](https://pictures.example/track.png)\n',
  '\n[a site](https://icons.example/guide), [a mail](mailto:help@glimbra.example), [a script](javascript:alert(1)), [a path](/pricing), [a neighbour](guide.html), [data](data:text/html,hello), [a part](#sizes), <https://icons.example>\n',
] as const;

const LENGTH = 5000;

export const LONG_TEXT = PARTS.join('')
  .repeat(Math.ceil(LENGTH / PARTS.join('').length))
  .slice(0, LENGTH);
