import { Plus, RefreshCcwDot, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { IconSetSheet } from '@/client/iconset/sheets';
import { useIconSetTexts } from '../use-icon-set-texts';
import { RevisionDialog, type RevisionOperation } from './RevisionDialog';
import { ToolbarButton } from './ToolbarButton';

export interface IconSetRevisionActionsProps {
  readonly userId: string | null;
  /** The first base sheet. */
  readonly material: IconSetSheet;
  /** The base sheet to which the view is filtered. */
  readonly batch?: IconSetSheet;
  readonly conversationId?: string;
}

/** Creates new versions of a set: with more icons, with one sheet regenerated, or with all sheets regenerated. */
export function IconSetRevisionActions({ userId, material, batch, conversationId }: IconSetRevisionActionsProps) {
  const t = useIconSetTexts();
  const [operation, setOperation] = useState<RevisionOperation | null>(null);
  return (
    <div data-testid="iconset-revision-actions" className="-mr-2 flex min-w-0 items-center gap-1">
      <ToolbarButton
        keepsLabel
        icon={<Plus />}
        label={t.addToSet}
        disabled={!userId}
        onClick={() => setOperation('append')}
      />
      <ToolbarButton
        icon={<RefreshCcwDot />}
        label={t.regenerateBatch}
        disabled={!userId || !batch}
        onClick={() => setOperation('batch')}
      />
      <ToolbarButton
        icon={<RefreshCw />}
        label={t.regenerateSet}
        disabled={!userId}
        onClick={() => setOperation('all')}
      />
      {operation && (
        <RevisionDialog
          operation={operation}
          userId={userId}
          material={material}
          target={(operation === 'batch' && batch) || material}
          conversationId={conversationId}
          onClose={() => setOperation(null)}
        />
      )}
    </div>
  );
}
