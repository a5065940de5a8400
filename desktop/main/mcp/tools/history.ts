import { textToolResult } from '../results';
import { type HostTool, persistSnapshot, requireText, ToolFailure } from './context';

const restoreHistory: HostTool = (args, context) => {
  const [id = ''] = requireText(args, ['id'], 'id is required');
  const entry = context.store.getHistorySnapshot(id);
  if (!entry) throw new ToolFailure('not_found', 'History entry not found');
  return textToolResult({ restored: entry, editor: persistSnapshot(context, entry.snapshot) });
};

export const historyTools: Readonly<Record<string, HostTool>> = {
  glimbra_history_list: ({ limit }, { store }) =>
    textToolResult({ history: store.listHistory(typeof limit === 'number' ? limit : 100) }),
  glimbra_history_restore: restoreHistory,
  glimbra_history_delete: (args, { store }) => {
    const [id = ''] = requireText(args, ['id'], 'id is required');
    return textToolResult({ deleted: store.deleteHistorySnapshot(id) });
  },
};
