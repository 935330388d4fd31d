// The triangulation of a polygon with holes that adds no points, by way of trapezoids.
#pragma once

#include <vector>

#include "Triangulation/Triangulation.h"
#include "basalt/geometry/UV.h"

struct PolygonCorner;

class SeidelTriangulation : public Triangulation {
 public:
  // The points of the loops stand one after another; `loopSizes` says how many each has. The first loop is the outer one
  // and runs counter-clockwise, holes run clockwise. Further points, which callers want inside, are left out. Both arrays
  // stay with the caller, and a run changes neither.
  //
  // Without `rotateAndPad` one more point, which belongs to no loop, stands in front of the others, and the triangles
  // join sides that face each other from left to right. With it they join those that do so from below to above.
  SeidelTriangulation(int numLoops, Arr<int> const& loopSizes, Arr<double[2]>& points, bool rotateAndPad,
                      Envelope const* envForPerturbation);

  // Only where points coincide or sides touch are there triangles without area. Gives ERR_TRIANGULATION when sides cross
  // or a loop has the wrong sense. All decisions are exact, so that `applyPerturbation` has nothing to prevent and moves
  // no point. Neighbours are refused, a tester is told that it wasn't heeded.
  Err makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                        DebugTriangulationDrawer const* drawer, Arr<int[3]>* pNeighbors,
                        FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) override;

  bool isAddedBoundaryPoint(int) const override { return false; }
  bool isOriginalBoundaryPoint(int) const override { return true; }
  bool isBoundaryPoint(int) const override { return true; }
  Err queryInterpolationData(int index, int* prev, int* next, double* param) const override;

  bool isPointInsidePolygon(UV const& point) const;

 private:
  bool triangulate(double gap, Arr<int[3]>& triangles) const;
  bool addLoop(int first, int end, double minDistance, std::vector<PolygonCorner>& corners,
               Arr<int[3]>& triangles) const;
  UV getPoint(int number) const;  // as the sweep sees it
  int getFirstIndex() const { return m_rotateAndPad ? 0 : 1; }

  Arr<int> const* m_pLoopSizes;
  bool m_rotateAndPad;
};
