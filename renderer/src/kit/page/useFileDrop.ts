import { useEffect, useState, type DragEvent } from 'react';

/** The handlers for a zone that takes files, and whether something is held over it. It takes the first file. */
export function useFileDrop(take: (file: File) => void) {
  const [isOver, setOver] = useState(false);
  useDropsKeptOut();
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

/** Without this, the browser would open a dropped file in place of the program, also one that misses the zone. */
function useDropsKeptOut(): void {
  useEffect(() => {
    const keepOut = (event: Event): void => event.preventDefault();
    window.addEventListener('dragover', keepOut);
    window.addEventListener('drop', keepOut);
    return () => {
      window.removeEventListener('dragover', keepOut);
      window.removeEventListener('drop', keepOut);
    };
  }, []);
}
