import { ImagePlus } from 'lucide-react';
import { useState } from 'react';
import { IconButton, Popover, PopoverContent, PopoverTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AgentImageReference } from '@/lib/agent/records';
import { ReferencedImageThumb } from '../images/ReferencedImageThumb';
import type { ReferenceChipsProps } from './ReferenceChips';

export interface ReferencePickerProps extends ReferenceChipsProps {
  readonly onPicked: () => void;
}

/** Adds an image of the conversation to the message. */
export function ReferencePicker({ draft, images, disabled, onPicked }: ReferencePickerProps) {
  const { chat, preview } = useLanguage().t.agent;
  const [isOpen, setIsOpen] = useState(false);
  const describe = ({ groupIndex, iterationIndex, gridPosition }: AgentImageReference) =>
    `${preview.group} ${groupIndex + 1} · ${preview.edit} ${iterationIndex} · ${gridPosition + 1}`;
  const pick = (id: string) => {
    draft.addReference(id);
    setIsOpen(false);
  };
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <IconButton
          icon={<ImagePlus />}
          label={chat.referenceImage}
          disabled={disabled || images.length === 0 || draft.isFull}
        />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        side="top"
        aria-label={chat.referenceImage}
        className="flex max-h-80 w-56 flex-col gap-1 overflow-y-auto"
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          onPicked();
        }}
      >
        <h3 className="pb-1 font-semibold text-fg">{chat.referenceImage}</h3>
        {images.map((image) => (
          <button
            key={image.aiImageId}
            type="button"
            disabled={draft.references.includes(image.aiImageId)}
            onClick={() => pick(image.aiImageId)}
            className="flex items-center gap-2.5 rounded-control p-1 text-left text-fg transition-colors hover:bg-control-hover disabled:pointer-events-none disabled:opacity-50"
          >
            <ReferencedImageThumb image={image} />
            {describe(image)}
          </button>
        ))}
      </PopoverContent>
    </Popover>
  );
}
