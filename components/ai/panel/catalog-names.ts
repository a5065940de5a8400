/** The displayed names of usages and styles. Not every id has a text in the dictionaries. */
import { type UiDictionary, useLanguage } from '@/i18n';
import { getIconStyle } from '@/lib/ai/icon-styles';

interface Named {
  readonly id: string;
  readonly label: string;
}

export function useCatalogNames() {
  const { t } = useLanguage();
  return {
    getUsageName: ({ id, label }: Named) => findText(t.ai.usage.categories, id) ?? label,
    getSubUsageName: ({ id, label }: Named) => findText(t.ai.usage.subCategories, id) ?? label,
    getStyleName: (styleId: string) => getStyleName(t, styleId),
  };
}

function getStyleName({ iconGenerator }: UiDictionary, styleId: string): string {
  const style = getIconStyle(styleId);
  return (style && (findText(iconGenerator.styleEditor.styles, style.id) ?? style.name)) ?? styleId;
}

/** Agents can send any id, and "constructor", for example, must not find an inherited property. */
const findText = (texts: Readonly<Record<string, string>>, id: string) =>
  Object.hasOwn(texts, id) ? texts[id] : undefined;
