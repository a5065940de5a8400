import { useRef, useState } from 'react';

/** A card that opens over a button at the foot of a prompt, above all of it: nobody wants to lose sight of the text now. */
export function useCardAbovePrompt() {
  const trigger = useRef<HTMLSpanElement>(null);
  const [isHovered, setIsHovered] = useState(false);
  const [promptHeight, setPromptHeight] = useState(0);
  const hover = (isOver: boolean) => {
    setIsHovered(isOver);
    setPromptHeight(trigger.current?.offsetTop ?? 0);
  };
  return { trigger, isHovered, hover, promptHeight };
}
