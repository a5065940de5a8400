export { IconSetWorkspace, type IconSetWorkspaceProps } from './IconSetWorkspace';
export { ICONSET_TEXTS } from './iconset-texts';
export { OPEN_ICONSET_EVENT } from './open-iconset-event';
