/*
 * Turns the last offset loops of a plane face with more than one loop into polygons, and finds by
 * area whether a part of the face reaches into what they leave or into what they have passed. The
 * constructor collects the polygons once and findPlace only reads them. It needs a plane, so it
 * must be called on a known region, while the former one may be unknown.
 */
#include "faceops/offsets/OffsetRegion.h"

#include "basalt/planar/VecArithmetic2d.h"
#include "faceops/offsets/AreaScan.h"
#include "faceops/offsets/DistributeOffsetLoops.h"
#include "faceops/offsets/OffsetBoundaryBySideFaceHelper.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

OffsetRegion::OffsetRegion(OffsetBoundaryBySideFaceHelper const& offsetter) {
  Face const* const face = offsetter.getFace();
  OwnerArr<CurveLoop> const& offsetLoops = offsetter.getLastLoops();
  if (offsetLoops.empty() || face->numLoops() == 1) return;
  m_plane = surfaceCast<Plane>(face->getSurface());
  int i = 0;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop && m_plane; loop = loop->nextLoop()) {
    if (loop->isOpen() || !loop->first()) continue;
    // Offset loops are numbered like the closed, non-empty loops of the face, so skipped ones must
    // not advance i.
    CurveLoop const& offsetLoop = *offsetLoops[i++];
    if (offsetLoop.numCurves() > 0) (loop->isCCW() ? m_outlines : m_holes).push_back(makePolygon(offsetLoop, *m_plane));
  }
}

// All loops in one, with ways there and back between them.
static std::vector<UV> makeBoundary(Face const& part, Plane const& plane) {
  OwnerArr<GCurve> curves;
  (void)getFaceBoundaryCurves(&part, &curves);
  std::vector<UV> boundary;
  for (int i = 0; i < curves.size(); ++i) {
    GCurve const& curve = *curves[i];
    std::vector<UV> const chords = makePolygon(curve, curve.getEndParam(0), curve.getEndParam(1), plane);
    bool const beginsLoop = !boundary.empty() && vecDist2d(boundary.back(), chords.front()) > TessDefaults::VertexEps;
    // With loops that begin at A, B and C the path runs A, B, A, C; closing it leads back to A, so
    // that each way is run in both directions and encloses nothing.
    if (beginsLoop) boundary.push_back(boundary.front());
    boundary.insert(boundary.end(), chords.begin(), chords.end());
  }
  return boundary;
}

OffsetRegion::Place OffsetRegion::findPlace(Face const& part, OffsetRegion const& former, bool withHoles) const {
  enum Kind { PART, FORMER_OUTLINE, FORMER_HOLE, OUTLINE, HOLE };
  std::vector<UV> const boundary = makeBoundary(part, *m_plane);
  AreaScan scan;
  scan.add(boundary, PART);
  // With nothing known from before, the whole part counts as left until now.
  if (!former.isKnown()) scan.add(boundary, FORMER_OUTLINE);
  for (std::vector<UV> const& outline : former.m_outlines) scan.add(outline, FORMER_OUTLINE);
  for (std::vector<UV> const& outline : m_outlines) scan.add(outline, OUTLINE);
  for (std::vector<UV> const& hole : former.m_holes)
    if (withHoles) scan.add(hole, FORMER_HOLE);
  for (std::vector<UV> const& hole : m_holes)
    if (withHoles) scan.add(hole, HOLE);
  // Chords of one round side lie a little beside each other where it has been cut.
  double length = 0;
  for (size_t i = 1; i < boundary.size(); ++i) length += vecDist2d(boundary[i - 1], boundary[i]);
  // The area must exceed a strip of width VertexEps along the boundary: were that 0.001, a length
  // of 400 would need more than 0.4.
  auto const hasPlaces = [&](bool areLeft) {
    return scan.measure([&](int const* numWithin) {
      bool const wasLeft = numWithin[FORMER_OUTLINE] && !numWithin[FORMER_HOLE];
      bool const isLeft = numWithin[OUTLINE] && !numWithin[HOLE];
      return numWithin[PART] && wasLeft && isLeft == areLeft;
    }) > TessDefaults::VertexEps * length;
  };
  return {hasPlaces(/*areLeft=*/true), hasPlaces(/*areLeft=*/false)};
}
