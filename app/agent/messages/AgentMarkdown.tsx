/** Shows a model's Markdown without HTML, images from other servers, or links that would replace the page. */
import { type ComponentProps, memo, type ReactElement, useMemo } from 'react';
import Markdown, { type Components } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import remend from 'remend';
import { ServiceImage } from '../images/ServiceImage';
import { hasTooManyMarks } from './limit-marks';
import { splitMarkdown } from './split-markdown';

export interface AgentMarkdownProps {
  readonly content: string;
  /** Set while text is still arriving. Unclosed Markdown is then shown as if it were closed. */
  readonly isStreaming?: boolean;
}

export function AgentMarkdown({ content, isStreaming = false }: AgentMarkdownProps) {
  const blocks = useMemo(() => splitMarkdown(content), [content]);
  return (
    <div className="agent-markdown select-text">
      {blocks.map((block, index) => {
        const isOpen = isStreaming && index === blocks.length - 1;
        return <Block key={index} text={isOpen ? remend(block, { linkMode: 'text-only' }) : block} />;
      })}
    </div>
  );
}

const MAX_CACHED_BLOCKS = 600;
const renderedBlocks = new Map<string, ReactElement>();

/** Cached because parsing is the slowest part of showing a message, and streamed blocks recur in the final message. */
const Block = memo(function Block({ text }: { readonly text: string }) {
  const cached = renderedBlocks.get(text);
  if (cached) return cached;
  if (hasTooManyMarks(text) && !text.includes('\n')) return <p className="break-words">{text}</p>;
  const block = Markdown({ children: text, skipHtml: true, remarkPlugins, components });
  if (renderedBlocks.size >= MAX_CACHED_BLOCKS) renderedBlocks.clear();
  renderedBlocks.set(text, block);
  return block;
});

interface MarkdownNode {
  type: string;
  readonly value?: string;
  readonly children?: readonly MarkdownNode[];
}

/** Models write line breaks as HTML, mostly in tables. Without them, words would run together. */
function keepLineBreaks(node: MarkdownNode): void {
  if (node.type === 'html' && /^<br\s*\/?>$/i.test(node.value ?? '')) node.type = 'break';
  node.children?.forEach(keepLineBreaks);
}

const remarkPlugins = [remarkGfm, () => keepLineBreaks];

const components: Components = {
  a: ({ href, children }) => <Link href={href}>{children}</Link>,
  img: ({ src, alt }) => <ServiceImage src={src} alt={alt} className="max-h-60 w-fit max-w-full rounded-card" />,
  table: ({ children }) => (
    <div className="overflow-x-auto">
      <table>{children}</table>
    </div>
  ),
};

/** The renderer has already removed unsafe URLs. Relative ones would replace this page, so they become plain text. */
function Link({ href = '', children }: Pick<ComponentProps<'a'>, 'href' | 'children'>) {
  if (/^https?:/i.test(href)) {
    return (
      <a href={href} target="_blank" rel="noopener noreferrer" referrerPolicy="no-referrer">
        {children}
      </a>
    );
  }
  return /^[a-z][a-z\d+.-]*:/i.test(href) ? <a href={href}>{children}</a> : children;
}
