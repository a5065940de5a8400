// Gives the end-to-end tests a screen and a window manager, also on machines without a display.
export { startScreen as default } from '../desktop/shell/testing/screen';
