/** Marks drags that start within the page. Their images are also listed as files, but must not be imported again. */
const OWN_DRAG = 'application/x-glimbra';

export const markOwnDrag = (data: DataTransfer | null): void => data?.setData(OWN_DRAG, '1');

export function hasFiles(data: DataTransfer | null): data is DataTransfer {
  return data?.types.includes('Files') === true && !data.types.includes(OWN_DRAG);
}

/** Includes files with any name because an image may have any. Files that aren't images are reported later. */
export const getDraggedFiles = (data: DataTransfer | null): File[] => (hasFiles(data) ? [...data.files] : []);
