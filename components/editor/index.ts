export { LeaveQuestion } from './edit-files/LeaveQuestion';
export { IconGenerator, type IconGeneratorProps } from './IconGenerator';
