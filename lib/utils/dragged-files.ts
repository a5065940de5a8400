/** Marks what is dragged from within the page: its pictures travel as files too, and must not be imported again. */
const OWN_DRAG = 'application/x-glimbra';

export const markOwnDrag = (data: DataTransfer | null): void => data?.setData(OWN_DRAG, '1');

export function carriesFiles(data: DataTransfer | null): data is DataTransfer {
  return data?.types.includes('Files') === true && !data.types.includes(OWN_DRAG);
}

/** Whatever their names say: an image may have any, and what is none is told to whoever dropped it. */
export const getDraggedFiles = (data: DataTransfer | null): File[] => (carriesFiles(data) ? [...data.files] : []);
