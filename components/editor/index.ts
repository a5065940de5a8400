export * from './color-picker/ColorPicker';
