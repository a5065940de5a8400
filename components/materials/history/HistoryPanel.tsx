import { ChevronLeft, ChevronRight, RotateCcw, Search, Trash2, X } from 'lucide-react';
import { type Ref, useMemo, useState } from 'react';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { type HistoryListItem, searchHistory } from '@/client/history/history-rows';
import { Badge, Button, DialogClose, DialogTitle, EmptyState, IconButton, Input, Keylines } from '@/components/ui';
import { useLabelTexts, useLanguage } from '@/i18n';
import { HistoryDialogs, type Question } from './HistoryDialogs';
import { HistoryList } from './HistoryList';
import { LoadingHistory } from './LoadingHistory';
import { type History, useHistory } from './use-history';
import { type HistorySearch, useHistorySearch } from './use-history-search';

const PAGE_LENGTH = 20;

export interface HistoryPanelProps {
  readonly searchField: Ref<HTMLInputElement>;
  readonly onRestore: (record: HistoryGenerationRecord) => void;
}

export function HistoryPanel({ searchField, onRestore }: HistoryPanelProps) {
  const history = useHistory(onRestore);
  const [page, setPage] = useState(1);
  const search = useHistorySearch(() => setPage(1));
  const [question, setQuestion] = useState<Question | null>(null);
  const found = useMemo(() => searchHistory(history.items, search.words), [history.items, search.words]);
  const pageCount = Math.ceil(found.length / PAGE_LENGTH);
  const shownPage = page > pageCount ? 1 : page;
  const start = (shownPage - 1) * PAGE_LENGTH;
  return (
    <>
      <HistoryHeader
        search={search}
        searchField={searchField}
        count={found.length}
        onClear={history.canClear ? () => setQuestion({ kind: 'clear' }) : null}
      />
      <div className="min-h-0 flex-1">
        <HistoryBody
          history={history}
          found={found}
          items={found.slice(start, start + PAGE_LENGTH)}
          listKey={[shownPage, ...search.words].join(' ')}
          onAsk={setQuestion}
        />
      </div>
      {pageCount > 1 && <Pager page={shownPage} pageCount={pageCount} onChange={setPage} />}
      <HistoryDialogs history={history} question={question} onChange={setQuestion} />
    </>
  );
}

interface HistoryHeaderProps extends Pick<HistoryPanelProps, 'searchField'> {
  readonly search: HistorySearch;
  readonly count: number;
  readonly onClear: (() => void) | null;
}

function HistoryHeader({ search, searchField, count, onClear }: HistoryHeaderProps) {
  const { common, history, materials } = useLanguage().t;
  return (
    <header className="flex h-16 shrink-0 items-center gap-2 px-6">
      <DialogTitle className="shrink-0">{history.dialog.title}</DialogTitle>
      {count > 0 && <Badge variant="count">{count}</Badge>}
      <div className="ml-auto flex min-w-0 items-center gap-1">
        <Input
          ref={searchField}
          type="search"
          aria-label={materials.library.searchPlaceholder}
          placeholder={materials.library.searchPlaceholder}
          value={search.text}
          start={<Search aria-hidden="true" className="size-4 shrink-0 text-fg-muted" />}
          onChange={(event) => search.type(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && search.apply()}
          className="mr-1 w-51"
          inputClassName="[&::-webkit-search-cancel-button]:hidden"
        />
        {onClear && (
          <Button variant="ghost" icon={<Trash2 />} onClick={onClear}>
            {history.dialog.actions.clearHistory}
          </Button>
        )}
        <DialogClose asChild>
          <IconButton label={common.close} icon={<X />} className="-mr-1.5" />
        </DialogClose>
      </div>
    </header>
  );
}

interface HistoryBodyProps {
  readonly history: History;
  readonly found: readonly HistoryListItem[];
  /** The items of the current page. */
  readonly items: readonly HistoryListItem[];
  readonly listKey: string;
  readonly onAsk: (question: Question) => void;
}

function HistoryBody({ history, found, items, listKey, onAsk }: HistoryBodyProps) {
  const { errors, history: t } = useLanguage().t;
  const { noResults, noResultsHint } = useLabelTexts();
  if (found.length > 0) {
    return (
      <HistoryList
        key={listKey}
        items={items}
        restoringId={history.restoringId}
        onRestore={history.restore}
        onRename={(item) => onAsk({ kind: 'rename', item })}
        onDelete={(item) => onAsk({ kind: 'delete', item })}
      />
    );
  }
  if (history.items.length > 0) {
    return <EmptyState role="status" title={noResults} description={noResultsHint} className="h-full" />;
  }
  if (history.loading === 'loading') return <LoadingHistory />;
  if (history.loading === 'done') {
    return <EmptyState title={t.emptyState.noHistory} description={t.emptyState.description} className="h-full" />;
  }
  return (
    <EmptyState
      role="status"
      title={t.loadError.title}
      description={t.loadError.description}
      media={<Keylines icon={X} tone="destructive" />}
      action={
        <Button icon={<RotateCcw />} onClick={history.load}>
          {errors.tryAgain}
        </Button>
      }
      className="h-full"
    />
  );
}

interface PagerProps {
  readonly page: number;
  readonly pageCount: number;
  readonly onChange: (page: number) => void;
}

function Pager({ page, pageCount, onChange }: PagerProps) {
  const { common } = useLanguage().t;
  return (
    <footer data-dialog-foot className="flex h-12 shrink-0 items-center justify-center gap-2 border-line border-t">
      <IconButton
        label={common.previous}
        icon={<ChevronLeft />}
        disabled={page === 1}
        onClick={() => onChange(page - 1)}
      />
      <span aria-live="polite" className="text-ui tabular-nums">
        {page} / {pageCount}
      </span>
      <IconButton
        label={common.next}
        icon={<ChevronRight />}
        disabled={page === pageCount}
        onClick={() => onChange(page + 1)}
      />
    </footer>
  );
}
