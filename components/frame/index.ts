export { DesktopBrandHeader, DesktopLoadingContent, DesktopLoadingScreen } from './brand';
export { DesktopAuthBackground, type DesktopAuthBackgroundProps } from './DesktopAuthBackground';
export { DesktopLogo } from './DesktopLogo';
export { DesktopMistBackground } from './DesktopMistBackground';
export { DesktopWindowControls } from './DesktopWindowControls';
