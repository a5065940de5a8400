import { storeEditorWork } from '@/client/editor/follow-editor';
import { leaveUnsavedMark } from '@/client/editor/unsaved-mark';
import { type LanguageCode, type useLanguage, WORK_NOT_STORED } from '@/i18n';
import { getSessionUserId, isSessionLoading } from '@/stores/session';
import { toast } from '@/stores/toast';
import type { WorkspaceMode } from './EditorModeSwitcher';

const NOT_OPENED: Readonly<Record<LanguageCode, string>> = {
  en: 'Unable to open the Agent',
  zh: '无法打开智能体',
  ko: '에이전트를 열 수 없습니다',
  ja: 'エージェントを開けません',
};

/** Leaves the editor for the agent's page. The host keeps the editor's work until the user returns. */
export async function openAgentPage(
  mode: WorkspaceMode,
  { language, t: { agent } }: ReturnType<typeof useLanguage>,
): Promise<void> {
  if (getSessionUserId() === null && !isSessionLoading()) {
    toast({ title: agent.errors.signInRequired, description: agent.errors.signInDescription });
    return;
  }
  if (!(await storeEditorWork())) {
    toast({ title: NOT_OPENED[language], description: WORK_NOT_STORED[language], variant: 'destructive' });
    return;
  }
  await leaveUnsavedMark();
  location.assign(mode === 'iconset' ? '/agent?workspace=iconset' : '/agent');
}
