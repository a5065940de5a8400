import { X } from 'lucide-react';
import { IconButton } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AgentImageReference } from '@/lib/agent/records';
import { formatImagePlace, ReferencedImageThumb } from '../images/ReferencedImageThumb';
import type { Draft } from './use-draft';

export interface ReferenceChipsProps {
  readonly draft: Draft;
  readonly images: readonly AgentImageReference[];
  readonly disabled: boolean;
}

export function ReferenceChips({ draft, images, disabled }: ReferenceChipsProps) {
  const { imageUnavailable, removeReference } = useLanguage().t.agent.chat;
  if (draft.references.length === 0) return null;
  return (
    <ul className="mb-2 flex flex-wrap gap-2">
      {draft.references.map((id) => {
        const image = images.find(({ aiImageId }) => aiImageId === id);
        return (
          <li key={id} className="flex min-w-0 items-center gap-2 rounded-control bg-control p-1 text-fg text-ui">
            {image && <ReferencedImageThumb image={image} />}
            <span className="min-w-0 px-1 font-medium tabular-nums">
              {image ? formatImagePlace(image) : imageUnavailable}
            </span>
            <IconButton
              size="sm"
              icon={<X />}
              label={removeReference}
              disabled={disabled}
              onClick={() => draft.removeReference(id)}
            />
          </li>
        );
      })}
    </ul>
  );
}
