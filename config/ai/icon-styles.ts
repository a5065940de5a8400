export interface IconStyle {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** Describes the style to the image model. */
  readonly promptTemplate: string;
  readonly icon: string;
  /** Styles that are hidden from the picker are still valid. */
  readonly visibleInPicker?: false;
  /** Whether the icon may show one stylised character. */
  readonly allowsTypography?: true;
}

/** In the order in which pickers and tools list them. */
export const ICON_STYLES: readonly IconStyle[] = [
  {
    id: 'flat',
    name: 'Flat',
    description: 'Clean flat graphics with bold 2D shapes and solid fills',
    promptTemplate:
      'flat design icon, crisp 2D geometry, solid fills, simple shapes, clean edges, minimal shading, vector-friendly, bold silhouette',
    icon: 'ph:square-fill',
  },
  {
    id: '3d-render',
    name: '3D Render',
    description: 'Smooth sculpted 3D forms in soft studio light',
    promptTemplate:
      '3D rendered icon, smooth sculpted volumes, softly beveled edges, satin materials, three-quarter studio lighting, gentle contact shadow, clean saturated color, simplified proportions',
    icon: 'ph:cube-fill',
  },
  {
    id: 'soft-skeuomorphic',
    name: 'Skeuomorphic',
    description: 'Tactile, true-to-material objects with a soft crafted finish',
    promptTemplate:
      'soft skeuomorphic product icon, tactile simplified object, restrained realism, rounded bevels, material-specific surface detail, soft highlights, gentle ambient occlusion, short cast shadow, premium crafted finish without photorealistic clutter',
    icon: 'ph:diamond-fill',
  },
  {
    id: 'paper-cut',
    name: 'Paper Cut',
    description: 'Stacked layers of colored paper with crisp cut edges',
    promptTemplate:
      'layered paper-cut icon, crisp scissor-cut edges, a few stacked paper layers, subtle fiber texture, soft shadows between layers, harmonious matte color, handcrafted depth',
    icon: 'ph:stack-simple-fill',
  },
  {
    id: 'line-art',
    name: 'Line Art',
    description: 'Expressive linework that lets the white space speak',
    promptTemplate:
      'line art icon, elegant flowing linework, expressive thick and thin strokes, open negative space, at most one spot color, confident hand-drawn rhythm, no shading',
    icon: 'ph:shapes-fill',
  },
  {
    id: 'cartoon',
    name: 'Cartoon',
    description: 'Lively characters with bold contours and cheerful color',
    promptTemplate:
      'cartoon icon, exaggerated friendly proportions, thick tapered contours, flat cel-shaded color, lively expression or gesture, punchy highlights, playful animated energy',
    icon: 'ph:smiley-fill',
  },
  {
    id: 'gradient',
    name: 'Gradient',
    description: 'Simple shapes filled with smooth, luminous color blends',
    promptTemplate:
      'gradient icon, smooth flowing color blends, two or three neighboring hues, luminous highlights, simple geometry, soft tonal depth without outlines, vibrant modern finish',
    icon: 'ph:gradient-fill',
  },
  {
    id: 'business',
    name: 'Business',
    description: 'Disciplined, restrained graphics with a corporate tone',
    promptTemplate:
      'corporate business icon, disciplined geometric forms, deep navy and neutral palette, one confident accent color, balanced symmetry, restrained polish, trustworthy professional tone',
    icon: 'ph:briefcase-fill',
    visibleInPicker: false,
  },
  {
    id: 'tech',
    name: 'Tech',
    description: 'Sharp, engineered shapes lit in cool digital color',
    promptTemplate:
      'technology icon, precise angular geometry, circuit-inspired linework, cool blue and violet light against dark, sharp luminous edges, engineered futuristic finish',
    icon: 'ph:cpu-fill',
    visibleInPicker: false,
  },
  {
    id: 'isometric',
    name: 'Isometric',
    description: 'Neat miniature models seen from a fixed 3D angle',
    promptTemplate:
      'isometric icon, strict isometric projection, crisp geometric solids, three consistent tonal planes, clean flat color, compact miniature-model composition, no perspective distortion',
    icon: 'ph:cube-transparent-fill',
  },
  {
    id: 'liquid-glass',
    name: 'Liquid Glass',
    description: 'Clear layered glass with soft refraction and bright edges',
    promptTemplate:
      'translucent glass icon, clear refractive surfaces, soft cyan and pastel light, crisp edge highlights, subtle internal refraction and caustic glow, layered glass depth, controlled transparency, premium polished finish without a glass container',
    icon: 'ph:sparkle-fill',
  },
  {
    id: 'neon',
    name: 'Neon',
    description: 'Glowing tubes of colored light against the dark',
    promptTemplate:
      'neon light icon, simplified contours of bent glass tubing, saturated pink and cyan glow, even tube thickness, soft colored bloom, deep dark background, nighttime atmosphere',
    icon: 'ph:lightning-fill',
  },
  {
    id: 'retro',
    name: 'Retro',
    description: 'Warm vintage graphics with a touch of nostalgia',
    promptTemplate:
      'retro icon, seventies and eighties graphic influence, sun-faded warm palette, bold stripes and curves, subtle print grain, simplified vintage shapes, nostalgic optimism',
    icon: 'ph:cassette-tape-fill',
  },
  {
    id: 'material',
    name: 'Material Design',
    description: 'Bold geometric surfaces layered with purposeful shadows',
    promptTemplate:
      'material design icon, bold geometric shapes, flat color surfaces at distinct elevations, subtle directional shadows, purposeful vivid palette, consistent proportions, functional clarity',
    icon: 'ph:stack-fill',
  },
  {
    id: 'sketch',
    name: 'Sketch',
    description: 'Loose pencil strokes with a spontaneous, hand-drawn feel',
    promptTemplate:
      'hand-drawn sketch icon, loose graphite strokes, a few visible construction lines, cross-hatched shading, natural paper tooth, spontaneous but readable contour, little or no color',
    icon: 'ph:pencil-fill',
  },
  {
    id: 'wireframe',
    name: 'Wireframe',
    description: 'See-through 3D structures drawn only with their edges',
    promptTemplate:
      'wireframe icon, transparent three-dimensional mesh, thin even edge lines, clearly spaced facets, no surface fills, plain dark background, cool technical glow, accurate structural perspective',
    icon: 'ph:polygon-fill',
  },
  {
    id: 'pixel',
    name: 'Pixel Art',
    description: 'Classic game sprites built from chunky square pixels',
    promptTemplate:
      'pixel art icon, coarse visible pixel grid, hard stepped edges, small limited palette, deliberate pixel clusters, strong sprite-like silhouette, no antialiasing or blur',
    icon: 'ph:grid-four-fill',
  },
  {
    id: 'voxel',
    name: 'Voxel',
    description: 'Chunky 3D models built from little cubes',
    promptTemplate:
      'voxel art icon, built entirely from uniform cubes, chunky three-dimensional silhouette, bright blocky color, soft occlusion between cubes, slightly elevated view, playful constructed charm',
    icon: 'ph:cube-transparent-fill',
  },
  {
    id: 'abstract',
    name: 'Abstract',
    description: 'Ideas expressed through pure form, color and tension',
    promptTemplate:
      'abstract icon, essential idea reduced to pure form, interplay of organic and geometric shapes, bold color relationships, dynamic visual tension, no literal detail, poster-like confidence',
    icon: 'ph:circles-three-fill',
  },
  {
    id: 'minimalist',
    name: 'Minimalist',
    description: 'Only the essential shape, with nothing left to remove',
    promptTemplate:
      'minimalist icon, one essential shape, very few elements, generous empty space, one or two quiet colors, exact proportions, no texture or decoration',
    icon: 'ph:circle-fill',
  },
  {
    id: 'cute',
    name: 'Cute',
    description: 'Adorable characters with tiny faces and squishy shapes',
    promptTemplate:
      'kawaii cute icon, squishy baby-like proportions, tiny sweet face with sparkling eyes, rosy cheeks, soft pastel palette, gentle shading, irresistibly huggable character',
    icon: 'ph:heart-fill',
  },
  {
    id: 'cute-design',
    name: 'Cute Design',
    description: 'Charming rounded graphics in candy colors',
    promptTemplate:
      'cute graphic design icon, plump simplified shapes, thick smooth contours, candy-pastel color blocking, one or two tiny playful accents, flat friendly shading, charm through shape rather than detail',
    icon: 'ph:heart-fill',
  },
  {
    id: 'anime',
    name: 'Anime',
    description: 'Expressive characters in the look of Japanese animation',
    promptTemplate:
      'anime icon, expressive Japanese animation styling, clean tapered ink contours, crisp two-tone cel shading, large luminous eyes on characters, vivid dramatic color, dynamic flowing shapes',
    icon: 'ph:star-fill',
  },
  {
    id: 'art-text',
    name: 'Art Text',
    description: 'Decorative lettering composed as a logo',
    promptTemplate:
      'typographic icon, decorative lettering, expressive letterform styling, calligraphic influence, bold text-led composition, logo-like character treatment',
    icon: 'ph:text-aa-fill',
    visibleInPicker: false,
    allowsTypography: true,
  },
  {
    id: 'metaphor',
    name: 'Metaphor',
    description: 'A clever visual twist that joins two ideas in one image',
    promptTemplate:
      'visual metaphor icon, one clever conceptual twist, two ideas fused into a single form, smart negative space, simplified rendering, meaning understood at first sight',
    icon: 'ph:lightbulb-fill',
    visibleInPicker: false,
  },
  {
    id: 'fluent',
    name: 'Fluent Design',
    description: 'Soft overlapping planes with light, depth and calm color',
    promptTemplate:
      'fluent design icon, softly overlapping planes, smooth directional gradients, translucent acrylic depth, gently curved forms, subtle inner light, bright harmonious color, calm modern clarity',
    icon: 'ph:stack-fill',
  },
  {
    id: 'low-poly',
    name: 'Low Poly',
    description: 'Faceted 3D shapes made of crisp triangular planes',
    promptTemplate:
      'low poly icon, faceted triangular planes, deliberately few polygons, flat shading on every facet, clear directional light, coordinated tonal palette, sharp sculptural silhouette',
    icon: 'ph:polygon-fill',
  },
  {
    id: 'mascot',
    name: 'Mascot',
    description: 'A memorable character with a bold, friendly personality',
    promptTemplate:
      'mascot icon, one memorable character, confident front-facing pose, oversized expressive features, thick clean contours, limited distinctive palette, bold simple shading, approachable personality',
    icon: 'ph:robot-fill',
  },
  {
    id: 'letter-based',
    name: 'Character',
    description: 'One character or glyph, built like a strong logo',
    promptTemplate:
      'character-based icon, single stylized character or glyph, strong typographic construction, logo-ready geometry, bold recognizable form, refined visual balance',
    icon: 'ph:text-t-fill',
    allowsTypography: true,
  },
  {
    id: '3d-clay',
    name: 'Clay',
    description: 'Hand-molded clay figures with a soft matte finish',
    promptTemplate:
      '3D clay icon, hand-molded plasticine forms, subtle fingerprint dents, soft matte surface, chunky rounded proportions, diffuse studio light, warm playful color, stop-motion charm',
    icon: 'ph:baseball-fill',
  },
  {
    id: 'woodcut',
    name: 'Woodcut',
    description: 'Bold carved lines with the grain of a block print',
    promptTemplate:
      'woodcut print icon, carved gouge lines, bold black relief shapes, stark contrast without gray tones, slightly irregular hand-cut edges, at most one accent color, traditional block-print texture',
    icon: 'ph:tree-fill',
  },
  {
    id: 'iconfont',
    name: 'Icon Font',
    description: 'Solid single-color symbols that stay crisp at any size',
    promptTemplate:
      'icon font style symbol, one solid color, simple filled geometry, even optical weight, clean negative-space cutouts, no gradients or shadows, crisp at very small sizes',
    icon: 'ph:shapes-thin',
  },
  {
    id: 'sticker',
    name: 'Sticker',
    description: 'Cheerful illustrations with a thick white die-cut edge',
    promptTemplate:
      'die-cut sticker icon, thick even white border following the motif, bold flat illustration, saturated cheerful color, slight vinyl sheen, thin soft drop shadow, playful collectible character',
    icon: 'ph:sticker-fill',
  },
  {
    id: 'outline',
    name: 'Outline',
    description: 'Even strokes and open shapes with geometric precision',
    promptTemplate:
      'outline icon, uniform medium stroke weight, smooth caps and joins, open unfilled interiors, precise geometric construction, evenly spaced details, single stroke color',
    icon: 'ph:shapes-fill',
  },
  {
    id: 'gloss',
    name: 'Gloss',
    description: 'Polished, candy-like shapes with bright reflections',
    promptTemplate:
      'glossy 3D icon, smooth inflated volumes, polished candy-like surface, crisp curved reflections, rich saturated color, bright specular highlights, soft tinted shadow',
    icon: 'ph:cube-fill',
  },
  {
    id: 'ink',
    name: 'Ink',
    description: 'A few decisive brushstrokes in flowing black ink',
    promptTemplate:
      'ink brush icon, few decisive brushstrokes, dry-brush texture and pooled ink, expressive thick-to-thin rhythm, black ink on a plain light ground, generous empty space, at most one restrained accent',
    icon: 'ph:pencil-fill',
  },
  {
    id: 'riso',
    name: 'Riso',
    description: 'Grainy overlapping inks with an indie print feel',
    promptTemplate:
      'risograph print icon, two or three overlapping spot colors, visible halftone grain, slight misregistration, flat simplified shapes, uneven ink coverage, warm uncoated paper tone, independent print charm',
    icon: 'ph:stack-fill',
  },
  {
    id: 'watercolor',
    name: 'Watercolor',
    description: 'Translucent washes with soft, bleeding edges',
    promptTemplate:
      'watercolor icon, translucent layered washes, soft bleeding edges, visible pigment blooms, cold-pressed paper texture, luminous untouched highlights, loose but recognizable form, delicate natural palette',
    icon: 'ph:gradient-fill',
  },
  {
    id: 'cardboard',
    name: 'Cardboard',
    description: 'Handmade models cut and folded from corrugated board',
    promptTemplate:
      'cardboard craft icon, cut and folded corrugated board, exposed fluted edges, natural kraft brown, simple slotted construction, sparse painted accents, soft directional light, homemade model charm',
    icon: 'ph:stack-simple-fill',
  },
  {
    id: 'yarn',
    name: 'Yarn',
    description: 'Cozy crocheted figures with chunky visible stitches',
    promptTemplate:
      'crocheted yarn icon, chunky visible stitches, soft wool fibers, plump stuffed form, cozy muted color, warm diffuse light, simplified handmade details',
    icon: 'ph:circles-three-fill',
  },
  {
    id: 'fuzzy',
    name: 'Fuzzy',
    description: 'Soft, fluffy plush shapes that ask to be touched',
    promptTemplate:
      'fuzzy plush icon, dense soft fur, fluffy rounded silhouette, fine fibers catching the light, simplified features, gentle candy color, soft studio lighting, irresistibly tactile',
    icon: 'ph:smiley-fill',
  },
  {
    id: 'ceramic',
    name: 'Ceramic',
    description: 'Glazed porcelain forms with a refined artisan finish',
    promptTemplate:
      'glazed ceramic icon, smooth hand-shaped forms, glossy porcelain surface, subtle pooling of the glaze, soft window reflections, limited earthy or cobalt palette, refined artisan finish',
    icon: 'ph:circle-fill',
  },
];
