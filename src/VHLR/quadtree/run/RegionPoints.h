// Points at which the regions of a filled face are asked whether they are seen.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class FaceVHLR;
class GQuadTree;
class LineVHLR;

// Regions are cut along the chords of lines, but what covers them ends at the lines themselves.
class RegionPointFinder {
 public:
  // The cuts of one face, which must outlive this.
  RegionPointFinder(OwnerArr<LineVHLR> const& cuts, bool perspective);
  ~RegionPointFinder();

  // An inner point in view coordinates that doesn't lie between a chord and its line, wherever there is room for one.
  // False: the region has no inner point.
  bool find(FaceVHLR const& region, XYZ& pnt) const;

 private:
  bool isBesideCut(XYZ seen) const;

  bool const m_perspective;
  Owner<GQuadTree> m_curvedCuts;  // by boxes that hold the lines and their chords
};

// Where the line at the height y crosses an outline that fills the box; in rising order.
Arr<double> findOutlineCrossings(GQuadTree const& outline, Outline const& box, double y);
