import { useState, type DragEvent } from 'react';

/** The handlers for a zone that takes files, and whether something is held over it. It takes the first file. */
export function useFileDrop(take: (file: File) => void) {
  const [isOver, setOver] = useState(false);
  return {
    isOver,
    zone: {
      onDragOver: () => setOver(true),
      onDragLeave: () => setOver(false),
      onDrop: ({ dataTransfer }: DragEvent) => {
        setOver(false);
        const [file] = dataTransfer.files;
        if (file) take(file);
      },
    },
  };
}
