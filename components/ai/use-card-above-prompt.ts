import { useRef, useState } from 'react';

/** Places the hover card of a button in a prompt above the whole prompt, so that the text stays visible. */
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
