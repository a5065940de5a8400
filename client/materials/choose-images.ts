import { chooseFiles } from '@/lib/generator/project-file/pickers';
import { IMAGE_EXTENSIONS } from '@/lib/utils/image/image-format';

const IMAGE_TYPES = ['image/*', ...IMAGE_EXTENSIONS.map((extension) => `.${extension}`)].join(',');

/** Lets the user choose images in pages without a host's dialog. Resolves to an empty list when the user cancels. */
export const chooseImageFiles = (): Promise<readonly File[]> => chooseFiles({ accept: IMAGE_TYPES, multiple: true });
