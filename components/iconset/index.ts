export { OPEN_ICONSET_EVENT } from '@/client/iconset/iconset-events';
export { ICONSET_TEXTS } from '@/i18n/icon-set';
export { IconSetWorkspace, type IconSetWorkspaceProps } from './on-demand';
