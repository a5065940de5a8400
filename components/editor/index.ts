export { ColorPicker, type ColorPickerProps } from './color-picker/ColorPicker';
export { LeaveQuestion } from './edit-files/LeaveQuestion';
export { IconGenerator, type IconGeneratorProps } from './IconGenerator';
export { type EditorMode, EditorModeSwitcher, type EditorModeSwitcherProps } from './screen/EditorModeSwitcher';
