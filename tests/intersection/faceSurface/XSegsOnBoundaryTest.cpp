/*
 * Places short pieces and lines by hand on flat sheets and checks how they lie to the boundary and
 * the inside of the face. Points on edges are made first, since a piece takes both its ends and
 * its outer parameter points from them. The same pieces are then judged one at a time and filtered
 * as a whole array, and both answers have to agree. Lines in space are tested separately, by where
 * they fall on the face.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSurface/CheckIfCurveOverlapsFace.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/faceSurface/XSegIsCoincWithEdges.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

// The i-th edge of the sheet, which runs with its loop.
PntOnEdge onEdge(Geometry& sheet, int i, double t) {
  Edge* const edge = sheet.getEdgeList()[i];
  PntOnEdge pnt(edge, t, EdgePnt());
  // The constructor gets an empty EdgePnt, so the parameters on the face have to be filled in
  // here; makeXSeg copies them into the piece.
  EXPECT_EQ(edge->evalUV(t, &pnt.m_edgePnt), ERR_SUCCESS);
  return pnt;
}

FaceSurfXSeg makeXSeg(PntOnEdge const& start, std::vector<UV> const& between, PntOnEdge const& end) {
  FaceSurfXSeg xSeg;
  xSeg.m_pntsOnEdge[0] = start;
  xSeg.m_pntsOnEdge[1] = end;
  xSeg.m_edgePnts.append(start.m_edgePnt);
  for (UV const& uv : between) xSeg.m_edgePnts.append(EdgePnt(uv, nullptr));
  xSeg.m_edgePnts.append(end.m_edgePnt);
  return xSeg;
}

// A square of side 4, whose edges start at (0, 0), (2, 0), (4, 0), (4, 4) and (0, 4).
TEST(XSegsOnBoundaryTest, PiecesAlongEdgesAreFound) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {2, 0}, {4, 0}, {4, 4}, {0, 4}}});
  Face const* const face = getFace(*sheet, 0);
  auto const on = [&](int i, double t) { return onEdge(*sheet, i, t); };
  // Edge 4 ends at (0, 0) and edge 1 starts at (2, 0), so a piece between these ends covers edge 0
  // although neither end names it. Both ends lying on the boundary is not enough: from (0, 0) to
  // (4, 4) the piece crosses the face, and a detour by (1, 1) leaves the edge between its ends.
  struct {
    char const* name;
    FaceSurfXSeg xSeg;
    bool isCoincident;
  } const cases[] = {
      {"an edge, by its neighbours", makeXSeg(on(4, 1), {}, on(1, 0)), true},
      {"the same with a point between", makeXSeg(on(4, 1), {{1, 0}}, on(1, 0)), true},
      {"two edges", makeXSeg(on(4, 1), {{2, 0}}, on(2, 0)), true},
      {"a part of an edge", makeXSeg(on(2, 0.25), {}, on(2, 0.75)), true},
      {"from inside an edge to its end", makeXSeg(on(2, 0.25), {}, on(2, 1)), true},
      {"across", makeXSeg(on(0, 0.25), {}, on(3, 0.75)), false},
      {"from corner to corner", makeXSeg(on(0, 0), {}, on(3, 0)), false},
      {"in a bow between the ends of an edge", makeXSeg(on(4, 1), {{1, 1}}, on(1, 0)), false},
  };
  Arr<FaceSurfXSeg> xSegs, others;
  int numOthers = 0;
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(xSegIsCoincWithEdges(c.xSeg, face, TessEpsCntrl().getVertexEps()), c.isCoincident);
    xSegs.append(c.xSeg);
    numOthers += !c.isCoincident;
  }
  findXSegsNotCoincWithEdges(xSegs, face, TessEpsCntrl().getVertexEps(), &others);
  EXPECT_EQ(others.size(), numOthers);
}

// It starts close to a corner, runs along the edge behind that and leaves it for the last fifth of its way.
TEST(XSegsOnBoundaryTest, PiecesMayLeaveTheBoundary) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 0.97}, {3, 1}, {0.6, 1}, {0.6, 3}, {0, 3}}});
  // It runs from about (3.0005, 1) on edge 2 to (0, 1) on edge 6. Edge 3 goes with it from x = 3
  // to x = 0.6, and the remaining 0.6 of its length 3 crosses the face.
  FaceSurfXSeg const xSeg = makeXSeg(onEdge(*sheet, 2, 0.9995), {}, onEdge(*sheet, 6, 2.0 / 3));
  EXPECT_FALSE(xSegIsCoincWithEdges(xSeg, getFace(*sheet, 0), TessEpsCntrl().getVertexEps()));
}

TEST(XSegsOnBoundaryTest, CurvesAreProjectedOntoTheFace) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face const* const face = getFace(*sheet, 0);
  struct {
    XYZ start, end;
    bool overlaps;
  } const cases[] = {
      {{0.2, 0.5, 5}, {3.8, 0.5, 5}, true},  // inside
      {{1.5, 2, 5}, {2.5, 2, 5}, false},     // in the hole
      {{5, 0, 0}, {5, 4, 0}, false},         // beside
      {{-1, 0.5, 1}, {0.1, 0.5, 1}, true},   // across the outline; its middle lies outside
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.start.x);
    GLine const line(c.start, c.end);
    // Starts as the wrong answer, so a call that leaves it unwritten fails the test.
    bool overlaps = !c.overlaps;
    ASSERT_EQ(checkIfCurveOverlapsFace(&line, face, &overlaps), ERR_SUCCESS);
    EXPECT_EQ(overlaps, c.overlaps);
  }
  EXPECT_EQ(checkIfCurveOverlapsFace(nullptr, face, nullptr), ERR_BAD_ARGUMENTS);
}

}
