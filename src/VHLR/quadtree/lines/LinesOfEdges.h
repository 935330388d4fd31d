// The lines of an edge, found without a search through all of a representation.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"

// For as long as it lives, lines are only appended to the array or replaced here.
class LinesOfEdges {
 public:
  explicit LinesOfEdges(OwnerArr<LineVHLR>& lines);
  ~LinesOfEdges();  // closes the gaps that replaced lines have left; the others keep their order

  Arr<int> getPlaces(GNode const* edge) const;  // in rising order
  // The pieces go to the end.
  void replace(int place, OwnerArr<LineVHLR>& pieces);

 private:
  OwnerArr<LineVHLR>& m_lines;
  crs::Map<GNode const*, Arr<int>> m_places;
  bool m_hasGaps = false;

  void note(int place);
};
