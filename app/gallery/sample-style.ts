import { useEditorStore } from '@/stores/editor';

/** Sets a style that uses most of the options. */
export function loadSampleStyle(): void {
  const { processingOptions, setProcessingOptions } = useEditorStore.getState();
  setProcessingOptions({
    ...processingOptions,
    iconScale: 112,
    iconAdjustments: { brightness: 104, contrast: 100, saturation: 116, opacity: 100 },
    iconOffset: { x: 0, y: -2 },
    shadow: { ...processingOptions.shadow, enabled: true },
    backgroundLayers: [
      {
        id: 'default',
        type: 'linear-gradient',
        stops: [
          { id: 'top', color: '#FFF8E4FF', position: 0 },
          { id: 'bottom', color: '#FFB978FF', position: 100 },
        ],
        angle: 145,
        shape: 'squircle',
      },
      {
        id: 'light',
        type: 'radial-gradient',
        stops: [
          { id: 'inside', color: '#FFFFFFFF', position: 30 },
          { id: 'outside', color: '#FFE9A8FF', position: 100 },
        ],
        shape: 'circle',
      },
    ],
  });
}
