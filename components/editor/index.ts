export { ColorPicker, type ColorPickerProps } from './color-picker/ColorPicker';
export { LeaveConfirmation } from './edit-files/LeaveConfirmation';
export { IconGenerator, type IconGeneratorProps } from './IconGenerator';
export { type EditorMode, EditorModeSwitcher, type EditorModeSwitcherProps } from './screen/EditorModeSwitcher';
