import type { IconSetSheet } from '@/client/iconset/sheets';
import type { AgentMaterialGroup } from '@/lib/agent/records';

export function listConversationSheets(groups: readonly AgentMaterialGroup[]): readonly IconSetSheet[] {
  return groups.flatMap(({ iterations }) =>
    iterations.flatMap(({ createdAt, images }) =>
      images.flatMap(({ aiImageId, imageUrl, displayName, generationMeta }) =>
        generationMeta?.iconSet && aiImageId
          ? [
              {
                id: aiImageId,
                url: imageUrl,
                ...(displayName && { displayName }),
                createdAt,
                generationMeta: { ...generationMeta, iconSet: generationMeta.iconSet },
              },
            ]
          : [],
      ),
    ),
  );
}

export const withoutImage = (groups: readonly AgentMaterialGroup[], id: string): readonly AgentMaterialGroup[] =>
  groups.map((group) => ({
    ...group,
    iterations: group.iterations.map((iteration) => ({
      ...iteration,
      images: iteration.images.filter(({ aiImageId }) => aiImageId !== id),
    })),
  }));
