// Separate from `#kit`, so that the drawing libraries load with the first chart and not with the first page.
export { CategoryBarChart } from './CategoryBarChart';
export { SalesTrendChart } from './SalesTrendChart';
export type { ChartPoint } from './chartModel';
