import { MaterialImage } from '@/components/materials';
import type { AgentImageReference } from '@/lib/agent/records';

/** The image's place in the conversation as group, edit and position, such as "1.0.2". */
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
