export interface CardView {
  isExpanded: boolean;
  tab: 'request' | 'response';
  /** The sections that the user has closed, as "request Body". */
  closed: readonly string[];
}

export const closedCard: CardView = { isExpanded: false, tab: 'request', closed: [] };
