// Guided tours: tips that explain the controls of the page on the screen, one after another.
export { TourProvider } from './TourProvider';
export { useTour, useScreenTour } from './useTour';
export { tourKeyFor } from './tourKeys';
export { resetTourProgress } from './progress';
