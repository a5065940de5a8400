import { chooseFiles } from '@/lib/generator/project-file/pickers';

/** What the service and the editor can read. */
const IMAGE_TYPES = 'image/png,image/jpeg,image/jpg,image/svg+xml,image/webp';

/** Lets the user choose image files where no host has a dialog for it; none when the user canceled. */
export const chooseImageFiles = (): Promise<readonly File[]> => chooseFiles({ accept: IMAGE_TYPES, multiple: true });
