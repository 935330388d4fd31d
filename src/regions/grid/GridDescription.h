// What the regeneration of a rectangular grid works on: numbered lines, pieces of them, and the lines around each region.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "regions/grid/GridSegment.h"

class RectangularGrid;

// Horizontal lines are numbered from 0, vertical ones from here, both by ascending coordinate.
constexpr int FIRST_VERTICAL_LINE = 10000;

inline bool isVerticalLine(int line) { return line >= FIRST_VERTICAL_LINE; }

// A piece of a line, from one crossing line to a higher one; -1 while these are unknown.
struct GridPiece {
  int m_id = -1;
  GridSegment::Orientation m_orientation = RectangularGridSegmentOrientation::Vertical;
  int m_regionIds[2] = {-1, -1};
  int m_line = -1;
  int m_start = -1;
  int m_end = -1;
};

struct GridRegionLabels {
  int m_id = -1;
  Arr<int> m_labels;  // the lines along the boundary, in its order
  bool m_isDegenerate = false;
};

struct GridDescription {
  Arr<double> m_yCoords;
  Arr<double> m_xCoords;
  Arr<GridPiece> m_pieces;
  Arr<GridRegionLabels> m_regionLabels;
  int m_maxPieceId = -1;

  bool hasLine(int line) const {
    return isVerticalLine(line) ? line - FIRST_VERTICAL_LINE < m_xCoords.size() : line >= 0 && line < m_yCoords.size();
  }
};

// The pieces on each line, as indices, by ascending start.
class LinePieceIndex {
 public:
  explicit LinePieceIndex(GridDescription const& description);

  GridDescription const& getDescription() const { return m_description; }
  Arr<int>& onLine(int line) { return const_cast<Arr<int>&>(std::as_const(*this).onLine(line)); }
  Arr<int> const& onLine(int line) const {
    return isVerticalLine(line) ? m_vertical[line - FIRST_VERTICAL_LINE] : m_horizontal[line];
  }
  // The first piece on a line that starts or ends on another; -1 for none.
  int findPieceEndingOn(int line, int otherLine) const;

 private:
  GridDescription const& m_description;
  Arr<Arr<int>> m_vertical;
  Arr<Arr<int>> m_horizontal;
};

// Reads the lines, the pieces and the regions that have an extent. No piece crosses the end of another afterwards.
Err buildGeometricDescription(GridDescription* description, RectangularGrid const& grid);
// Cuts each piece where another ends on it.
Err splitPiecesAtTJunctions(GridDescription* description);
// Makes one of pieces between which no other ends any more, with the smallest id.
void joinPieces(GridDescription* description);
// Makes the grid anew from the description.
Err produceTopologicalDescription(GridDescription const& description, RectangularGrid* grid);
