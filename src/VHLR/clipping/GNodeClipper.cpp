/*
 * Cuts points, segments and boxes at planes, and keeps the planes and their flags in step with the
 * node being visited. The static clip functions handle one plane; their member versions go through
 * clipByActivePlanes, where a segment or box is cut further by one plane after another. Flag i
 * belongs to the plane at entries 2i and 2i+1. pushNodeBox sets the flags from a box and
 * pushClipPlanes moves the planes into other coordinates; each saves the former state on its own
 * stack, so a push needs its pop. The rest moves, reverses and measures nodes by their type.
 */
#include "VHLR/clipping/GNodeClipper.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GNodeClipper";

GNodeClipper::GNodeClipper(Arr<double[3]> const& planes, bool strictTextClipping)
    : m_clipPlanes(planes), m_strictTextClipping(strictTextClipping) {
  initClipStatus();
}

GNodeClipper::GNodeClipper(double const planePnt[3], double const planeNormal[3], bool strictTextClipping)
    : m_strictTextClipping(strictTextClipping) {
  m_clipPlanes.append(planePnt);
  m_clipPlanes.append(planeNormal);
  initClipStatus();
}

void GNodeClipper::initClipStatus() {
  m_clipStatus.resize(m_clipPlanes.size() / 2);
  std::fill(m_clipStatus.begin(), m_clipStatus.end(), true);
}

// Points, segments, boxes

int GNodeClipper::findDeviation(double const planePnt[3], double const planeNormal[3], double const pnt[3],
                                double* distance, double tol) {
  // This is a true distance only for a unit normal. A tolerance of 1e-9 turns -5e-10 into 0, which
  // clipPoint and clipLine take as inside.
  double const d = vecDot(XYZ(pnt) - XYZ(planePnt), planeNormal);
  if (distance) *distance = d;
  return sign(d, tol);
}

NodeClipStatus GNodeClipper::clipPoint(double const pnt[3], double const planePnt[3], double const planeNormal[3]) {
  return findDeviation(planePnt, planeNormal, pnt) < 0 ? NodeClipOutside : NodeClipInside;
}

NodeClipStatus GNodeClipper::clipPoint(double const* p) {
  return clipByActivePlanes([p](auto const& pnt, auto const& normal) { return clipPoint(p, pnt, normal); });
}

NodeClipStatus GNodeClipper::clipLine(double p0[3], double p1[3], double const planePnt[3],
                                      double const planeNormal[3]) {
  double d0, d1;
  bool const isOutside0 = findDeviation(planePnt, planeNormal, p0, &d0) < 0;
  bool const isOutside1 = findDeviation(planePnt, planeNormal, p1, &d1) < 0;
  if (isOutside0 && isOutside1) return NodeClipOutside;
  if (!isOutside0 && !isOutside1) return NodeClipInside;
  // Distances 3 and -1 put the crossing 3/4 of the way from p0. Just one end is beyond the
  // tolerance, so the divisor isn't zero. The absolute value matters when the inside end lies
  // slightly behind the plane: -5e-10 and -3 would give a negative share and a point before p0.
  XYZ const crossing = XYZ(p0) + (XYZ(p1) - XYZ(p0)) * std::abs(d0 / (d0 - d1));
  std::copy_n(&crossing.x, 3, isOutside0 ? p0 : p1);
  return NodeClipClipped;
}

NodeClipStatus GNodeClipper::clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts,
                                      Arr<double[3]>* ends, Arr<double[2]>* ranges) {
  // Cuts copies, as projPoint needs the uncut ends to find the new parameters.
  XYZ start(p0), end(p1);
  NodeClipStatus const result =
      clipByActivePlanes([&](auto const& pnt, auto const& normal) { return clipLine(start, end, pnt, normal); });
  if (result == NodeClipOutside) return result;
  if (params) {
    // Both calls read params, so both values must be known before either is stored. With 0 and 10,
    // keeping the middle half gives 2.5 and 7.5.
    double const range[2] = {projPoint(start, p0, p1, params), projPoint(end, p0, p1, params)};
    std::copy_n(range, 2, params);
    if (ranges) ranges->append(range);
  }
  std::copy_n(&start.x, 3, p0);
  std::copy_n(&end.x, 3, p1);
  if (starts) starts->append(start);
  if (ends) ends->append(end);
  return result;
}

NodeClipStatus GNodeClipper::clipOutline(Outline const& box, Outline* out, double const planePnt[3],
                                         double const planeNormal[3]) {
  int const position = bboxPositionWithRespectToPlane(box.m_min, box.m_max, planePnt, planeNormal);
  if (position != 0) return position > 0 ? NodeClipInside : NodeClipOutside;

  XYZ corners[8];
  double distances[8];
  int signs[8];
  for (int i = 0; i < 8; ++i) {
    // Bits 0, 1 and 2 of i choose the far side in x, y and z: corner 5 has the greatest x and z
    // and the least y. The two corners of an edge differ in one bit.
    for (int c = 0; c < 3; ++c) corners[i][c] = (i >> c & 1 ? box.m_max : box.m_min)[c];
    signs[i] = findDeviation(planePnt, planeNormal, corners[i], &distances[i]);
  }
  constexpr int EDGES[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {5, 4}, {4, 6},
                                {6, 7}, {7, 5}, {3, 7}, {1, 5}, {0, 4}, {2, 6}};
  Outline kept;
  for (auto const& [a, b] : EDGES) {
    if (signs[a] * signs[b] < 0) {
      // The weight of corner a: distances 3 and -1 give 1/4, so the crossing lies 3/4 of the way
      // to b.
      double const t = distances[b] / (distances[b] - distances[a]);
      kept.addPoint(corners[a] * t + corners[b] * (1 - t));
    }
    for (int const i : {a, b})
      if (signs[i] >= 0) kept.addPoint(corners[i]);
  }
  if (kept.isEmpty()) return NodeClipOutside;
  *out = kept;
  return NodeClipClipped;
}

NodeClipStatus GNodeClipper::clipOutline(Outline const& box, Outline* out) const {
  Outline kept = box;
  // The box is copied for each cut because the result goes into the same variable. Without a cut,
  // out stays as it was.
  NodeClipStatus const result = clipByActivePlanes(
      [&](auto const& pnt, auto const& normal) { return clipOutline(Outline(kept), &kept, pnt, normal); });
  if (result == NodeClipClipped) *out = kept;
  return result;
}

// Boxes of nodes

NodeClipStatus GNodeClipper::checkNodeBox(Outline const& box) {
  NodeClipStatus result = NodeClipInside;
  for (int i = 0; i + 1 < m_clipPlanes.size(); i += 2) {
    int const position = bboxPositionWithRespectToPlane(box.m_min, box.m_max, m_clipPlanes[i], m_clipPlanes[i + 1]);
    if (position < 0) return NodeClipOutside;
    if (position == 0) result = NodeClipClipped;
  }
  return result;
}

NodeClipStatus GNodeClipper::pushNodeBox(Outline const& box) {
  // The flags are then set anew for all planes, not narrowed from those of the outer box. This
  // also fits them to a changed number of planes.
  m_clipStatusStack.append(m_clipStatus);
  initClipStatus();
  NodeClipStatus result = NodeClipInside;
  for (int i = 0; i < m_clipStatus.size(); ++i) {
    int const position =
        bboxPositionWithRespectToPlane(box.m_min, box.m_max, m_clipPlanes[2 * i], m_clipPlanes[2 * i + 1]);
    if (position < 0) return NodeClipOutside;
    // A plane with the whole box on its kept side can't cut what is in the box, so it is skipped
    // until the flags change again.
    m_clipStatus[i] = position == 0;
    if (position == 0) result = NodeClipClipped;
  }
  return result;
}

void GNodeClipper::popNodeBox() {
  m_clipStatus.swap(m_clipStatusStack.back());
  m_clipStatusStack.remove(m_clipStatusStack.size() - 1);
}

// Planes in other coordinates

void GNodeClipper::transformClipPlanes(Trf const& trf) {
  for (int i = 0; i + 1 < m_clipPlanes.size(); i += 2) {
    trf.transformPoint(m_clipPlanes[i]);
    // A scaling by 2 would double the normal and with it the distances measured along it, so it is
    // made a unit vector again.
    trf.transformVector(m_clipPlanes[i + 1]);
    (void)vecUnit(m_clipPlanes[i + 1]);
  }
}

void GNodeClipper::pushClipPlanes(Trf const& trf, bool fromFirst) {
  // Saved first, so that front() exists at the first push as well. With fromFirst, a push by B
  // after one by A gives the original planes moved by B alone.
  m_clipPlanesStack.append(m_clipPlanes);
  if (fromFirst) m_clipPlanes = m_clipPlanesStack.front();
  transformClipPlanes(trf);
}

void GNodeClipper::popClipPlanes() {
  m_clipPlanes.swap(m_clipPlanesStack.back());
  m_clipPlanesStack.remove(m_clipPlanesStack.size() - 1);
}

// Moving and turning nodes

void GNodeClipper::transformGNode(GNode* node, Trf const& trf) {
  if (auto* const curve = dynamic_cast<GCurve*>(node)) {
    (void)curve->transform(trf);
  } else if (auto* const polyLine = dynamic_cast<GPolyLine*>(node)) {
    for (int i = 0; i < polyLine->getNumCoords(); ++i) {
      XYZ pnt(polyLine->getCoord(i));
      trf.transformPoint(pnt);
      polyLine->setCoord(i, pnt);
    }
  } else if (auto* const mesh = dynamic_cast<GPolyMesh*>(node)) {
    mesh->getFacetedTopologyForWrite()->transform(trf);
  } else if (auto* const instance = dynamic_cast<GInstance*>(node)) {
    // The instance takes up the transform itself; its content isn't visited here.
    instance->concatTrf(trf);
  } else if (auto* const geom = dynamic_cast<Geometry*>(node)) {
    (void)geom->transform(trf);
  } else if (auto* const group = dynamic_cast<GGroup*>(node)) {
    if (auto* const filter = dynamic_cast<GFilter*>(node)) filter->transformConditions(trf);
    for (int i = group->numSubNodes() - 1; i >= 0; --i) transformGNode(group->getSubNode(i), trf);
  }
}

void GNodeClipper::flipGNode(GNode* node) {
  if (auto* const curve = dynamic_cast<GCurve*>(node)) {
    curve->flip();
  } else if (auto* const polyLine = dynamic_cast<GPolyLine*>(node)) {
    Arr<double[3]> turned;
    for (int i = polyLine->getNumCoords() - 1; i >= 0; --i) turned.append(polyLine->getCoord(i));
    polyLine->setCoord(turned);
  }
}

bool GNodeClipper::getGNodeEndPoints(GNode const* node, double start[3], double end[3]) {
  if (auto const* const curve = dynamic_cast<GCurve const*>(node)) {
    curve->getEnds(start, end);
    return true;
  }
  auto const* const polyLine = dynamic_cast<GPolyLine const*>(node);
  if (!polyLine) return A_FAIL(false, 8, "Unsupported GNode type in GNodeClipper::getGNodeEndPoints");
  int const count = polyLine->getNumCoords();
  // Without points, start and end keep their values. getGNodeEnds drops this answer, so its
  // callers should set both beforehand.
  if (count == 0) return false;
  std::copy_n(polyLine->getCoord(0), 3, start);
  std::copy_n(polyLine->getCoord(count - 1), 3, end);
  return true;
}

void GNodeClipper::getGNodeEnds(GNode const* node, double start[3], double end[3]) {
  (void)getGNodeEndPoints(node, start, end);
}
