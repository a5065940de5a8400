import { MaterialImage } from '@/components/materials';
import type { AgentImageReference } from '@/lib/agent/records';

/** Where the image stands in the conversation: group, edit and place. */
export const formatImagePlace = ({ groupIndex, iterationIndex, gridPosition }: AgentImageReference): string =>
  `${groupIndex + 1}.${iterationIndex}.${gridPosition + 1}`;

export function ReferencedImageThumb({ image }: { readonly image: AgentImageReference }) {
  return (
    <MaterialImage
      src={image.thumbnailUrl ?? image.imageUrl}
      alt={formatImagePlace(image)}
      containerClassName="checkered size-9 shrink-0 rounded-control"
    />
  );
}
