export * from './color-picker/ColorPicker';
export { EditorFileMenu, type EditorFileMenuProps } from './edit-files/EditorFileMenu';
export * from './style-editor/StyleEditor';
