export { OPEN_ICONSET_EVENT } from '@/client/iconset/iconset-events';
export { IconSetWorkspace, type IconSetWorkspaceProps } from './IconSetWorkspace';
export { ICONSET_TEXTS } from './iconset-texts';
