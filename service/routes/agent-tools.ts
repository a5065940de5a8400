// The agent's tools that run in the service. They start the same jobs as the application's own dialogs.
import { isRecord } from '@/lib/utils/records';
import { readFields, type SignedInCall } from '../server/call';
import { Fields } from '../server/fields';
import { badRequest, Refusal } from '../server/refusal';
import { paid, type Route } from '../server/routes';
import type { Conversation, MaterialGroup, PlacedImage } from '../state/conversations';
import type { Job } from '../state/jobs';
import { checkAgentToken, requireConversation } from './agent';
import { describeGroups } from './agent-records';
import { orderGeneration } from './generation-queue';
import { orderEdit, orderUpscale, orderVectorization } from './image-tools';
import { orderSegmentation } from './segmentation';

export const agentToolRoutes: readonly Route[] = [paid('/api/agent/tools/execute', executeTool)];

interface ToolRun {
  readonly call: SignedInCall;
  readonly conversation: Conversation;
  readonly toolCallId: string;
  readonly args: Fields;
  /** The image that the agent's page has selected. */
  readonly selection: Selection;
}

interface Selection {
  readonly groupIndex: number;
  readonly iterationIndex: number;
  readonly imageId: string | undefined;
}

function executeTool(call: SignedInCall): object {
  checkAgentToken(call);
  const fields = readFields(call);
  const conversation = requireConversation(call, fields.optionalText('conversationId'));
  const toolCall = new Fields(fields.record('toolCall'));
  const toolCallId = toolCall.text('id');
  const existing = conversation.serviceToolResults.get(toolCallId);
  if (existing) return existing;
  const run: ToolRun = {
    call,
    conversation,
    toolCallId,
    args: new Fields(isRecord(toolCall.raw('arguments')) ? toolCall.record('arguments') : {}),
    selection: {
      groupIndex: fields.clamped('selectedGroupIndex', 0, 0),
      iterationIndex: fields.clamped('selectedIterationIndex', 0, 0),
      imageId: fields.optionalText('selectedImageId'),
    },
  };
  const result = runTool(toolCall.text('name'), run);
  conversation.serviceToolResults.set(toolCallId, result);
  return result;
}

/** Refusals are also results because the agent must learn of them. */
function runTool(name: string, run: ToolRun): object {
  try {
    if (!Object.hasOwn(TOOLS, name)) throw badRequest(`There is no tool "${name}".`);
    return { success: true, result: TOOLS[name]?.(run) };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { success: false, error: error.message, ...(error.status === 402 && describeShortage(error)) };
  }
}

function describeShortage({ fields: { required, current } }: Refusal) {
  const [requiredCredits, availableCredits] = [Number(required), Number(current)];
  return {
    error: 'Insufficient credits',
    showCard: true,
    cardType: 'payment',
    cardData: {
      question: 'You need more credits for this step.',
      metadata: {
        requiredCredits,
        availableCredits,
        missingCredits: (Math.round(requiredCredits * 100) - Math.round(availableCredits * 100)) / 100,
      },
    },
  };
}

const TOOLS: Readonly<Record<string, (run: ToolRun) => object>> = {
  generate_image: generateImage,
  edit_image(run) {
    const { id } = findImage(run).image;
    const prompt = run.args.text('prompt');
    const order = new Fields({ ...run.args.all, referenceImageId: id });
    return addResult(run, prompt, ({ call }) => orderEdit(call, order));
  },
  upscale_image: (run) =>
    addResult(run, `Upscale ${run.args.optionalText('scaleFactor') ?? ''}`.trim(), ({ call }, source) =>
      orderUpscale(call, source),
    ),
  vectorize_image: (run) => addResult(run, 'Vectorize to SVG', ({ call }, source) => orderVectorization(call, source)),
  segment_image(run) {
    const { setId, jobId, predictionId, creditsReserved } = orderSegmentation(run.call, toSource(run));
    const job = requireJob(run, jobId);
    // The placement has no group because the page would otherwise show the set's id as an image.
    job.placement = { conversationId: run.conversation.id, toolCallId: run.toolCallId, iterationIndex: 0 };
    return { jobId, predictionId, setId, model: job.order.model, creditsReserved };
  },
  get_conversation_materials: ({ call, conversation }) => ({
    materialGroups: describeGroups(call.account, conversation),
  }),
  web_search({ args }) {
    const query = args.text('query');
    const results = Array.from({ length: args.clamped('maxResults', 5, 1, 10) }, (_, index) => ({
      title: `${query.slice(0, 60)}: example ${index + 1}`,
      url: `https://search.example/${index + 1}?q=${encodeURIComponent(query)}`,
      snippet: 'Icons with one clear shape and few colours are found fastest.',
    }));
    return { results };
  },
  lookup_documentation({ args }) {
    const topic = args.text('topic');
    return { topic, text: `About "${topic}": choose an image, style it, pick platforms and export.` };
  },
  trigger_export(run) {
    const format = run.args.optionalText('format');
    return { imageId: findImage(run).image.id, platform: run.args.text('platform'), ...(format && { format }) };
  },
};

function generateImage({ call, conversation, toolCallId, args }: ToolRun) {
  const prompt = args.text('customPrompt');
  const { job, response } = orderGeneration(
    call,
    new Fields({
      prompt,
      model: args.optionalText('model'),
      negativePrompt: args.optionalText('negativePrompt'),
      usage: args.optionalText('usageId'),
      styles: args.has('styleId') ? [args.text('styleId')] : [],
      numImages: args.clamped('count', 2, 1, 4),
    }),
  );
  const { model } = job.order;
  const { id: materialGroupId, groupIndex } = conversation.addGroup(prompt, model, job);
  job.placement = { conversationId: conversation.id, toolCallId, materialGroupId, iterationIndex: 0 };
  const { jobId, predictionIds, creditsReserved } = response;
  return { jobId, predictionIds, materialGroupId, groupIndex, iterationIndex: 0, prompt, model, creditsReserved };
}

interface ToolOrderResponse {
  readonly jobId: string;
  readonly predictionId: string;
  readonly creditsReserved: number;
}

/** Orders a changed version of an image, which becomes a new iteration in the image's group. */
function addResult(run: ToolRun, editPrompt: string, order: (run: ToolRun, source: Fields) => ToolOrderResponse) {
  const { conversation, toolCallId } = run;
  const source = findImage(run);
  const { jobId, predictionId, creditsReserved } = order(run, toSource(run));
  const job = requireJob(run, jobId);
  const { model } = job.order;
  const group = findGroup(run, source);
  const { iterationIndex } = conversation.addIteration(group, editPrompt, job);
  job.placement = { conversationId: conversation.id, toolCallId, materialGroupId: group.id, iterationIndex };
  const { id: materialGroupId, groupIndex } = group;
  return { jobId, predictionId, materialGroupId, groupIndex, iterationIndex, model, creditsReserved };
}

/** The group of an image. One from outside the conversation gets a new group. */
function findGroup({ conversation }: ToolRun, { image, groupIndex }: FoundImage): MaterialGroup {
  const group = groupIndex === null ? undefined : conversation.groups[groupIndex];
  if (group) return group;
  const [prompt, model] = image.kind === 'ai' ? [image.prompt, image.model] : [image.filename, ''];
  return conversation.addGroup(prompt, model, [image.id]);
}

const toSource = (run: ToolRun): Fields => new Fields({ ...run.args.all, sourceImageId: findImage(run).image.id });

function requireJob({ call }: ToolRun, id: string): Job {
  const job = call.state.jobs.job(call.account, id);
  if (!job) throw new Error('The job no longer exists.');
  return job;
}

// ------------------------------------------------------------------ finding the image

interface FoundImage extends Pick<PlacedImage, 'image'> {
  /** Null when the image isn't part of the conversation. */
  readonly groupIndex: number | null;
}

/** Finds an image by its id, as "current" for the selected one, or by its grid position, such as "top-left". */
function findImage({ call, conversation, args, selection }: ToolRun): FoundImage {
  const imageRef = args.text('imageRef');
  const { images } = call.account;
  const placed = conversation.placedImages(images);
  const byId = (id: string | undefined) => placed.find(({ image }) => image.id === id);
  const selected = byId(selection.imageId);
  // The page's positions don't count failed iterations, unlike the indexes here, so its selected image comes first.
  const { groupIndex, iterationIndex } = selected ?? selection;
  const beside = placed.filter((image) => image.groupIndex === groupIndex && image.iterationIndex === iterationIndex);
  const current = selected ?? beside[0] ?? placed.at(-1);
  const found = byId(imageRef) ?? (imageRef === 'current' ? current : findByGridPosition(beside, imageRef));
  if (found) return found;
  const image = images.get(imageRef);
  if (!image) throw badRequest(`The image "${imageRef}" was not found.`);
  return { image, groupIndex: null };
}

function findByGridPosition(images: readonly PlacedImage[], gridPosition: string): PlacedImage | undefined {
  if (!/^(top|bottom|left|right|center|middle|[-_ ])+$/i.test(gridPosition)) return undefined;
  const columns = Math.ceil(Math.sqrt(images.length));
  const row = /bottom/i.test(gridPosition) ? Math.ceil(images.length / columns) - 1 : 0;
  const column = /right/i.test(gridPosition) ? columns - 1 : 0;
  return images[row * columns + column] ?? images.at(-1);
}
