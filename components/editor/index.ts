export { IconGenerator, type IconGeneratorProps } from './IconGenerator';
