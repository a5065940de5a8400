import { Brush, FolderOpen, ImageDown, ImageUpscale, Pencil, Save, Scissors, Spline } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ImageAction } from './use-image-actions';

export const ACTION_ICONS: Readonly<Record<ImageAction['id'], ReactNode>> = {
  open: <FolderOpen />,
  save: <Save />,
  export: <ImageDown />,
  vectorize: <Spline />,
  edit: <Pencil />,
  repaint: <Brush />,
  segment: <Scissors />,
  upscale: <ImageUpscale />,
};
