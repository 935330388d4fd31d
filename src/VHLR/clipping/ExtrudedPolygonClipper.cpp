/*
 * Cuts curves and polylines at the walls of a prism with a polygon as its cross-section, and keeps
 * or drops a text whole by its centre. The factory turns the polygon into two axes for projecting
 * points, and a plane for each wall. A node that the front and back planes don't reject is split
 * where it meets the wall planes, and the middle of each piece, projected into the polygon,
 * decides whether it stays. The polygon's 2D corners stay fixed, while the frame follows the
 * coordinates through push, transform and pop, in step with the plane clipper. Pieces handed out
 * are new nodes that the caller owns.
 */
#include "VHLR/clipping/ExtrudedPolygonClipper.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GText.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "ExtrudedPolygonClipper";

// Reports the method and answers Inside, which elsewhere in this class means that the geometry
// stays as it is.
static NodeClipStatus warnNotImplemented(char const* method) {
  return A_FAIL(NodeClipInside, 8, "Method %s not yet implemented for ExtrudedPolygonClipper", method);
}

// For (0,0,0), (1,0,0), (1,1,0) the normal is (0,0,-1), the x axis (-1,0,0) and the y axis
// (0,-1,0), so the corners become (0,0), (-1,0), (-1,-1). The first wall gets the normal (0,1,0).
Owner<ExtrudedPolygonClipper> ExtrudedPolygonClipper::create(XYZ const& direction, Arr<XYZ> const& polygon,
                                                             Arr<double[3]> const& clipPlanes) {
  if (polygon.size() < 3) return nullptr;
  // Both factors of the cross product start at the second point, so it vanishes when the first
  // three points are collinear or two of them coincide.
  XYZ const side = polygon[0] - polygon[1];
  XYZ normal;
  vecCross(side, polygon[2] - polygon[1], normal);
  Frame frame{direction, polygon[0], side, {}, {}};
  if (normal.unit() || frame.xAxis.unit()) return nullptr;
  // Two perpendicular unit vectors give a unit vector, so this axis needs no scaling.
  vecCross(frame.xAxis, normal, frame.yAxis);

  Arr<double[2]> corners;
  for (int i = 0; i < polygon.size(); ++i) {
    XYZ const fromOrigin = polygon[i] - frame.origin;
    corners.append(UV(vecDot(fromOrigin, frame.xAxis), vecDot(fromOrigin, frame.yAxis)));
    XYZ wallNormal;
    vecCross(polygon[(i + 1) % polygon.size()] - polygon[i], normal, wallNormal);
    if (wallNormal.unit()) continue;  // a repeated point has no wall
    // Loops over the walls step by two and rely on this order. A repeated point still has its
    // corner, so there may be fewer walls than corners.
    frame.sidePlanes.append(polygon[i]);
    frame.sidePlanes.append(wallNormal);
  }
  return Owner<ExtrudedPolygonClipper>(new ExtrudedPolygonClipper(frame, corners, clipPlanes));
}

// The frame in force is copied but not the stack beneath it, so a pop on the copy needs a push on
// the copy first.
ExtrudedPolygonClipper::ExtrudedPolygonClipper(ExtrudedPolygonClipper const& other)
    : m_frame(other.m_frame), m_polygon(other.m_polygon), m_planeClipper(other.m_planeClipper) {}

// The axes grow with the model when it is scaled, the polygon doesn't.
bool ExtrudedPolygonClipper::isPointWithinPolygon(XYZ const& pnt) const {
  XYZ const fromOrigin = pnt - m_frame.origin;
  // Dividing by the squared length undoes the scale. With the model scaled by 2, a corner once 3
  // along the x axis lies at 6 and the axis has length 2: 6 * 2 / 4 = 3. The part of the point
  // along the extrusion drops out.
  UV const projected(vecDot(fromOrigin, m_frame.xAxis) / vecDot(m_frame.xAxis, m_frame.xAxis),
                     vecDot(fromOrigin, m_frame.yAxis) / vecDot(m_frame.yAxis, m_frame.yAxis));
  return pntInsidePolygon(projected, m_polygon);
}

// Curves

Arr<double> ExtrudedPolygonClipper::findAllClipParams(GCurve const& curve) const {
  // These limits stand in for the ends of a curve that has none.
  double range[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
  (void)curve.getGeomParamRange(range);  // fails for open ends
  Arr<double> params;
  // The ends are always in the list, so it holds at least two entries, and exactly two mean that
  // no wall was met.
  for (double const end : range) params.append(end);
  for (int i = 0; i < m_frame.sidePlanes.size(); i += 2) {
    Plane const wall(m_frame.sidePlanes[i + 1], m_frame.sidePlanes[i]);
    Arr<double> crossings;
    Err err = ERR_SUCCESS;
    CompareSetResult const result = intersectSurfWithCurve(&wall, &curve, /*bounded=*/true, /*normalized=*/false,
                                                           /*uvs=*/nullptr, &crossings, /*pnts=*/nullptr, &err);
    // Any other result adds nothing. Equal parameters are kept, for instance where a curve passes
    // through a corner and meets two walls at once.
    if (!err && result == CSR_POINTS) params.appendAll(crossings);
  }
  std::sort(params.begin(), params.end());
  return params;
}

// The two parameters must be neighbours from findAllClipParams. No wall is met between them, so
// the middle speaks for the whole stretch.
bool ExtrudedPolygonClipper::isCurveSegmentWithinPolygon(GCurve const& curve, double start, double end) const {
  XYZ middle;
  curve.evaluate(/*normalized=*/false, (start + end) / 2, middle);
  return isPointWithinPolygon(middle);
}

Arr<GNode*> ExtrudedPolygonClipper::findClippedSegments(GCurve const& curve, Arr<double> const& params,
                                                        bool insideOnly) const {
  Arr<GNode*> pieces;
  for (int i = 1; i < params.size(); ++i) {
    if (insideOnly && !isCurveSegmentWithinPolygon(curve, params[i - 1], params[i])) continue;
    // The given curve stays untouched, as each piece is a bounded copy of it.
    Owner<GCurve> piece = curve.copy();
    piece->boundCurve(params[i - 1], params[i]);
    // Drops what equal parameters produce: 0, 2, 2, 5 gives the pieces 0 to 2 and 2 to 5, but none
    // from 2 to 2.
    if (!piece->isDegenerate(DOUBLE_EPS)) pieces.append(piece.release());
  }
  return pieces;
}

NodeClipStatus ExtrudedPolygonClipper::clipGCurve(GCurve const& curve, Arr<GNode*>& out) const {
  Arr<double> const params = findAllClipParams(curve);
  // Without a crossing no piece is made, and `out` stays as it was. With one the result is Clipped
  // as soon as a piece is left, even if all of them are inside.
  if (params.size() == 2)
    return isCurveSegmentWithinPolygon(curve, params[0], params[1]) ? NodeClipInside : NodeClipOutside;
  out = findClippedSegments(curve, params, /*insideOnly=*/true);
  return out.empty() ? NodeClipOutside : NodeClipClipped;
}

NodeClipStatus ExtrudedPolygonClipper::clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts,
                                                Arr<double[3]>* ends, Arr<double[2]>* ranges) {
  // The input is held here because p0, p1 and params are overwritten with the first piece, while
  // later pieces are still projected onto the whole line.
  XYZ const from(p0), to(p1);
  Arr<GNode*> pieces;
  Owner<GLine> line(new GLine(from, to));
  NodeClipStatus const result = clipGCurve(*line, pieces);
  if (result == NodeClipOutside) return result;
  // Inside comes without pieces, so the whole line serves as the only one. When the result is
  // Outside, none of the arguments has been written to.
  if (pieces.empty()) pieces.append(line.release());

  UV const whole = params ? UV(params) : UV();
  for (int i = 0; i < pieces.size(); ++i) {
    Owner<GNode> const piece(pieces[i]);
    XYZ start, end;
    // The cast holds because each piece is the line itself or a bounded copy of it.
    static_cast<GLine*>(piece.get())->getEnds(start, end);
    if (params) {
      double const range[2] = {GNodeClipper::projPoint(start, from, to, whole),
                               GNodeClipper::projPoint(end, from, to, whole)};
      if (i == 0) std::copy_n(range, 2, params);
      if (ranges) ranges->append(range);
    }
    if (i == 0) std::copy_n(&start.x, 3, p0);
    if (i == 0) std::copy_n(&end.x, 3, p1);
    if (starts) starts->append(start);
    if (ends) ends->append(end);
  }
  return result;
}

// Polylines

// crossings: the indices of the new points.
Arr<double[3]> ExtrudedPolygonClipper::addPlaneIntersectionPoints(Arr<double[3]> const& pnts,
                                                                  Arr<int>* crossings) const {
  Arr<double[3]> refined;
  for (int i = 0; i < pnts.size(); ++i) {
    if (i > 0) {
      GLine const segment(pnts[i - 1], pnts[i]);
      Arr<double> const params = findAllClipParams(segment);
      // Skips the first and last parameters, which are the segment's ends. A crossing at an end
      // still comes through as a second point at the same place.
      for (int k = 1; k + 1 < params.size(); ++k) {
        // Taken before the point is added, so the size is the index it will get: one crossing
        // between two points gives index 1.
        if (crossings) crossings->append(refined.size());
        segment.evaluate(/*normalized=*/false, params[k], refined.extend());
      }
    }
    refined.append(pnts[i]);
  }
  return refined;
}

NodeClipStatus ExtrudedPolygonClipper::clipPolyLineVertices(Arr<double[3]> const& pnts,
                                                            Arr<Arr<double[3]>>& pieces) const {
  pieces.clear();
  // No points at all count as inside, a single point as outside.
  if (pnts.size() < 2) return pnts.empty() ? NodeClipInside : NodeClipOutside;
  Arr<double[3]> const refined = addPlaneIntersectionPoints(pnts, /*crossings=*/nullptr);
  auto isInside = [&](int i) { return isPointWithinPolygon((XYZ(refined[i]) + XYZ(refined[i + 1])) * 0.5); };
  // No wall was met, so the whole chain lies on one side and its first segment tells which.
  if (refined.size() == pnts.size()) return isInside(0) ? NodeClipInside : NodeClipOutside;

  bool wasInside = false;
  for (int i = 0; i + 1 < refined.size(); ++i) {
    bool const goesOn = wasInside;
    wasInside = isInside(i);
    if (!wasInside) continue;
    // A piece opens at the first inside segment after an outside one, and grows while the segments
    // stay inside. Segments in, out, in, in over points 0 to 4 give the pieces 0-1 and 2-3-4.
    if (!goesOn) pieces.extend().append(refined[i]);
    pieces.back().append(refined[i + 1]);
  }
  if (pieces.empty()) return NodeClipOutside;
  // A first piece with all the points means that nothing was cut off, even if the chain met a
  // wall's plane. Then the pieces are dropped and the original stands.
  if (pieces[0].size() < refined.size()) return NodeClipClipped;
  pieces.clear();
  return NodeClipInside;
}

NodeClipStatus ExtrudedPolygonClipper::clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon,
                                                    Arr<Arr<double[3]>>* pieces, double const* params,
                                                    Arr<double[2]>* outParams, Arr<double[2]>* outFractions) {
  if (polygon) return warnNotImplemented("clipPolyLine");
  if (!pieces) return NodeClipInside;
  NodeClipStatus const result = clipPolyLineVertices(pnts, *pieces);
  // For Inside and Outside there are no pieces to find parameters for.
  if (result == NodeClipClipped && params && outParams)
    GNodeClipper::computeClippedPolyLineParams(pnts, *pieces, params, *outParams, outFractions);
  return result;
}

NodeClipStatus ExtrudedPolygonClipper::clipGPolyLine(GPolyLine const& polyLine, Arr<GNode*>& out) const {
  Arr<Arr<double[3]>> pieces;
  NodeClipStatus const result = clipPolyLineVertices(polyLine.getCoords(), pieces);
  for (auto const& piece : pieces) {
    // Copied rather than built anew, so that only the coordinates are replaced.
    Owner<GPolyLine> kept = polyLine.copy();
    kept->setCoord(piece);
    out.append(kept.release());
  }
  return result;
}

// Nodes

NodeClipStatus ExtrudedPolygonClipper::clipGNode(GNode* node, Arr<GNode*>* out) {
  // Only the verdict of the front and back planes is used, so their pieces are deleted again,
  // except the node itself, should it be among them.
  Arr<GNode*> pieces;
  NodeClipStatus const atPlanes = m_planeClipper.clipGNode(node, &pieces);
  for (GNode* piece : pieces)
    if (piece != node) delete piece;
  if (atPlanes == NodeClipOutside) return atPlanes;

  if (auto const* const curve = dynamic_cast<GCurve*>(node)) return clipGCurve(*curve, *out);
  if (auto const* const polyLine = dynamic_cast<GPolyLine*>(node)) return clipGPolyLine(*polyLine, *out);
  if (auto const* const polyCurve = dynamic_cast<GPolyCurve*>(node)) return clipGPolyCurve(*polyCurve, *out);
  // A text is never cut: its centre decides for all of it.
  if (auto const* const text = dynamic_cast<GText*>(node)) {
    XYZ centre;
    text->getCenterPoint(centre);
    return isPointWithinPolygon(centre) ? NodeClipInside : NodeClipOutside;
  }
  return A_FAIL(NodeClipOutside, 8, "Unsupported GNode type in ExtrudedPolygonClipper::clipGNode");
}

void ExtrudedPolygonClipper::getGNodeEnds(GNode const* node, double start[3], double end[3]) {
  (void)GNodeClipper::getGNodeEndPoints(node, start, end);
}

// Other coordinates

void ExtrudedPolygonClipper::Frame::transform(Trf const& trf) {
  // The origin moves as a point, the axes as vectors. These aren't brought back to unit length,
  // since isPointWithinPolygon needs their scale.
  trf.transformPoint(origin);
  for (XYZ* const vec : {&direction, &xAxis, &yAxis}) trf.transformVector(*vec);
  for (int i = 0; i < sidePlanes.size(); i += 2) {
    trf.transformPoint(sidePlanes[i]);
    trf.transformVector(sidePlanes[i + 1]);
    (void)vecUnit(sidePlanes[i + 1]);
  }
}

void ExtrudedPolygonClipper::pushClipPlanes(Trf const& trf, bool fromFirst) {
  m_planeClipper.pushClipPlanes(trf, fromFirst);
  // Must come before the next line: on the first push the front of the stack is this very frame.
  // After pushes of A and then B from the first, the frame is the original moved by B alone,
  // otherwise by A and then B.
  m_frameStack.append(m_frame);
  if (fromFirst) m_frame = m_frameStack.front();
  m_frame.transform(trf);
}

// Changes the frame in force without saving it, so the next pop discards this together with its
// push.
void ExtrudedPolygonClipper::transformClipPlanes(Trf const& trf) {
  m_planeClipper.transformClipPlanes(trf);
  m_frame.transform(trf);
}

void ExtrudedPolygonClipper::popClipPlanes() {
  m_planeClipper.popClipPlanes();
  // Needs an earlier push, as the stack must not be empty.
  m_frame = std::move(m_frameStack.back());
  m_frameStack.remove(m_frameStack.size() - 1);
}

// What isn't there

NodeClipStatus ExtrudedPolygonClipper::clipGNode(GNode*, Arr<GNode*>*, double const*, double const*) {
  return warnNotImplemented("clipGNode");
}

NodeClipStatus ExtrudedPolygonClipper::clipGNodeLoop(Arr<GNode*>&, bool, double const*, double const*) {
  return warnNotImplemented("clipGNodeLoop");
}

NodeClipStatus ExtrudedPolygonClipper::clipPoint(double const*) { return warnNotImplemented("clipPoint"); }

NodeClipStatus ExtrudedPolygonClipper::clipPolyMesh(FacetedTopology const*, Owner<FacetedTopology>&) {
  return warnNotImplemented("clipPolyMesh");
}

NodeClipStatus ExtrudedPolygonClipper::pushNodeBox(Outline const& box) {
  NodeClipStatus const result = m_planeClipper.pushNodeBox(box);
  // Outside at the front and back planes is final whatever the walls are, so only other results
  // warn.
  if (result != NodeClipOutside) (void)warnNotImplemented("pushNodeBox");
  return result;
}

void ExtrudedPolygonClipper::popNodeBox() {
  m_planeClipper.popNodeBox();
  (void)warnNotImplemented("popNodeBox");
}

// Replaces the front and back planes. The walls stay as they are.
void ExtrudedPolygonClipper::setClipPlanes(Arr<double[3]> const& planes) {
  m_planeClipper.setClipPlanes(planes);
  (void)warnNotImplemented("setClipPlanes");
}
