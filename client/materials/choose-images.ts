import { chooseFiles } from '@/lib/generator/project-file/pickers';
import { IMAGE_EXTENSIONS } from '@/lib/utils/image/image-format';

const IMAGE_TYPES = ['image/*', ...IMAGE_EXTENSIONS.map((extension) => `.${extension}`)].join(',');

/** Lets the user choose image files where no host has a dialog for it; none when the user canceled. */
export const chooseImageFiles = (): Promise<readonly File[]> => chooseFiles({ accept: IMAGE_TYPES, multiple: true });
