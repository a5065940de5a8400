export * from './color-picker/ColorPicker';
export * from './style-editor/StyleEditor';
