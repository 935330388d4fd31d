// Outlines of strips around open chains of curves.
#include <algorithm>
#include <vector>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CornerExtension.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/FlatLoop.h"
#include "faceops/offsets/OffsetPolygons.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

// What a piece of the outline is to the curve that it comes from.
enum OutlinePiece { START_CAP = 0, END_CAP = 1, SIDE_0 = 2, SIDE_1 = 3 };

// Wraps around for the highest tags.
int getPieceTag(GCurve const& curve, OutlinePiece piece) {
  return static_cast<int>(4u * static_cast<unsigned>(curve.getTag()) + piece);
}

// The outline runs back along side 0, over the start cap, along side 1 and over the end cap.
class Thickener {
 public:
  Thickener(double width, double const* unitVec, bool centred, bool useOffset, double const* capDir)
      : m_width(width), m_unitVec(unitVec), m_centred(centred), m_useOffset(useOffset), m_capDir(capDir) {}

  Err run(CurveLoop const& chain, Owner<CurveLoop>* out);

 private:
  Err addSides(GCurve const& curve, bool isLast);
  Owner<GCurve> makeSide(GCurve const& curve, double distance, Err* err) const;
  Err makeCap(GCurve& from, GCurve& to, double const* chainEnd, int tag, Owner<GCurve>* cap) const;
  Err makeCapAlongDirection(GCurve& from, GCurve& to, double const* chainEnd, Owner<GCurve>* cap) const;

  double m_width;
  double const* m_unitVec;
  bool m_centred, m_useOffset;
  double const* m_capDir;
  std::vector<Owner<GCurve>> m_sides0, m_sides1;  // in the order of the chain
};

bool findCrossing(GCurve const& a, GCurve const& b, double const* nearPnt, double* paramA, double* paramB,
                  IntersectCurvesNearPntOptions const& options = {}) {
  if (!intersectCurvesNearPnt(&a, &b, nearPnt, nullptr, paramA, paramB, /*withinBounds1=*/false,
                              /*withinBounds2=*/false, &options))
    return false;
  a.adjustParamForPeriodicities(paramA);
  b.adjustParamForPeriodicities(paramB);
  return true;
}

// Cuts a curve at its end, or at its start. False when nothing is left.
bool cutEnd(GCurve& curve, double param) {
  double start = curve.getEndParam(0);
  bool const isLeft = param >= start - DOUBLE_EPS;
  if (!isLeft) start = param;
  curve.boundCurve(start, std::max(start, param));
  return isLeft;
}
bool cutStart(GCurve& curve, double param) {
  double end = curve.getEndParam(1);
  bool const isLeft = param <= end + DOUBLE_EPS;
  if (!isLeft) end = param;
  curve.boundCurve(std::min(param, end), end);
  return isLeft;
}

// Neighbours that are tangent to each other meet already, and may have no crossing. Of the new one, which is number 0 or 1,
// nothing need be left as long as the next corner may make it longer.
bool trimCorner(GCurve& from, GCurve& to, int newOne, bool isLast) {
  extendToCorner(from, to);
  XYZ ends[2];
  from.getEnd(1, ends[0]);
  to.getEnd(0, ends[1]);
  double const gap = vecDist(ends[0], ends[1]);
  if (gap < CurveLoop::getGapTol()) return true;
  // Splines that cross a hair before their ends seem to run along each other there.
  IntersectCurvesNearPntOptions options;
  options.extendAtEnds = true;
  options.maxExtension = gap;
  double paramFrom, paramTo;
  if (!findCrossing(from, to, ends[newOne], &paramFrom, &paramTo, options)) return false;
  bool const areLeft[2] = {cutEnd(from, paramFrom), cutStart(to, paramTo)};
  return areLeft[1 - newOne] && (areLeft[newOne] || !isLast);
}

// So that a wall which only touches itself comes apart, though rounded corners or the chords of arcs overlap by a trace.
// Counter-clockwise.
UVPolygon makeThinner(UVPolygon const& outline) {
  constexpr double HAIR = TessDefaults::ShortCurveTol / 2;
  UVPolygon thinner;
  for (int i = 0; i < outline.size(); ++i) {
    UV before = outline[i] - outline[(i > 0 ? i : outline.size()) - 1];
    UV after = outline[(i + 1) % outline.size()] - outline[i];
    (void)before.makeUnit();  // as good as zero where it fails
    (void)after.makeUnit();
    UV const along = before + after;
    thinner.append(outline[i] + UV(-along.v, along.u) * HAIR);
  }
  return thinner;
}

// Where a wall bends more tightly than it is thick, or comes back to itself. One that climbs may pass over itself.
// The outline must run counter-clockwise about the normal.
bool crossesItself(CurveLoop const& outline, XYZ const& normal) {
  UVPolygon const polygon = makePolygon(outline, Plane(normal, XYZ()));
  return polygonSelfIntersects(polygon) && polygonSelfIntersects(makeThinner(polygon)) && outline.hasPlane();
}

Err Thickener::run(CurveLoop const& chain, Owner<CurveLoop>* out) {
  for (Owner<GCurve> const& curve : chain.getCurves()) {
    if (!curve) return ERR_FAILURE;
    if (Err const err = addSides(*curve, /*isLast=*/curve.get() == chain.last())) return err;
  }
  XYZ start, end;
  chain.first()->getEnd(0, start);
  chain.last()->getEnd(1, end);
  Owner<GCurve> startCap, endCap;
  int const startTag = getPieceTag(*chain.first(), START_CAP), endTag = getPieceTag(*chain.last(), END_CAP);
  if (Err const err = makeCap(*m_sides0.front(), *m_sides1.front(), start, startTag, &startCap)) return err;
  if (Err const err = makeCap(*m_sides1.back(), *m_sides0.back(), end, endTag, &endCap)) return err;

  Owner<CurveLoop> outline(new CurveLoop(false));
  for (auto side = m_sides0.rbegin(); side != m_sides0.rend(); ++side) outline->appendOwned(std::move(*side));
  outline->appendOwned(std::move(startCap));
  for (Owner<GCurve>& side : m_sides1) outline->appendOwned(std::move(side));
  outline->appendOwned(std::move(endCap));
  // The caps of a chain that closes at a corner cross there.
  bool const closes = vecDist(start, end) < CurveLoop::getGapTol();
  XYZ const normal = m_width < 0 ? -XYZ(m_unitVec) : XYZ(m_unitVec);
  if (m_useOffset && !closes && std::abs(m_width) > DOUBLE_EPS && crossesItself(*outline, normal)) return ERR_FAILURE;
  *out = std::move(outline);
  return ERR_SUCCESS;
}

Err Thickener::addSides(GCurve const& curve, bool isLast) {
  Err err = ERR_SUCCESS;
  Owner<GCurve> side0 = makeSide(curve, m_centred ? -m_width / 2 : 0, &err);
  Owner<GCurve> side1 = err ? nullptr : makeSide(curve, m_centred ? m_width / 2 : m_width, &err);
  if (!side0 || !side1) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_BAD_ARGUMENTS;
  side0->flip();
  side0->setTag(getPieceTag(curve, SIDE_0));
  side1->setTag(getPieceTag(curve, SIDE_1));

  bool const hasCorner = m_useOffset && !m_sides0.empty();
  if (hasCorner &&
      (!trimCorner(*side0, *m_sides0.back(), 0, isLast) || !trimCorner(*m_sides1.back(), *side1, 1, isLast)))
    return ERR_FAILURE;
  m_sides0.push_back(std::move(side0));
  m_sides1.push_back(std::move(side1));
  return ERR_SUCCESS;
}

Owner<GCurve> Thickener::makeSide(GCurve const& curve, double distance, Err* err) const {
  if (m_useOffset && distance != 0) return curve.offset(distance, m_unitVec, err);
  Owner<GCurve> side = curve.copy();
  if (side && !m_useOffset) {
    double move[3];
    vecScale(m_unitVec, distance, move);
    *err = side->move(move);
  }
  return side;
}

Err Thickener::makeCap(GCurve& from, GCurve& to, double const* chainEnd, int tag, Owner<GCurve>* cap) const {
  if (m_useOffset && m_capDir)
    if (Err const err = makeCapAlongDirection(from, to, chainEnd, cap)) return err;
  if (!*cap) {
    XYZ start, end;
    from.getEnd(1, start);
    to.getEnd(0, end);
    if (vecDist(start, end) <= DOUBLE_EPS) return ERR_FAILURE;
    cap->reset(new GLine(start, end));
  }
  (*cap)->setTag(tag);
  return ERR_SUCCESS;
}

// No cap, and no failure either, when the line misses a side.
Err Thickener::makeCapAlongDirection(GCurve& from, GCurve& to, double const* chainEnd, Owner<GCurve>* cap) const {
  XYZ start, end;
  from.getEnd(1, start);
  to.getEnd(0, end);
  XYZ const dir = vecDot(end - start, m_capDir) > 0 ? XYZ(m_capDir) : -XYZ(m_capDir);
  Owner<GCurve> line(new GLine(false, chainEnd, dir));
  double onFrom, onTo, lineStart, lineEnd;
  if (!findCrossing(from, *line, start, &onFrom, &lineStart) || !findCrossing(to, *line, end, &onTo, &lineEnd))
    return ERR_SUCCESS;
  if (lineEnd < lineStart - DOUBLE_EPS) return ERR_FAILURE;
  if (lineEnd - lineStart < DOUBLE_EPS && std::abs(m_width) > DOUBLE_EPS) return ERR_SUCCESS;
  if (!cutEnd(from, onFrom) || !cutStart(to, onTo)) return ERR_FAILURE;
  line->boundCurve(lineStart, std::max(lineStart, lineEnd));
  *cap = std::move(line);
  return ERR_SUCCESS;
}

}

Err CurveLoop::thickenOpenCurves(CurveLoop const* loop, Owner<CurveLoop>* out, double width, double const* unitVec,
                                 bool centred, bool useOffset, double const* capDir) {
  if (!loop || !out || !unitVec || loop->m_curves.empty() || !almostEqual(vecLength(unitVec), 1) || !loop->isOpen())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveLoop::thickenOpenCurves.");
  Owner<CurveLoop> const flat = useOffset ? layFlat(*loop, unitVec) : nullptr;
  Owner<CurveLoop> outline;
  Err const err = Thickener(width, unitVec, centred, useOffset, capDir).run(flat ? *flat : *loop, &outline);
  *out = std::move(outline);
  return err;
}

Err CurveLoop::thickenCurve(GCurve const* curve, Owner<CurveLoop>* out, double width, double const* unitVec,
                            bool centred, bool useOffset, double const* capDir) {
  Owner<GCurve> curveCopy = curve ? curve->copy() : nullptr;
  if (!curveCopy) return ERR_FAILURE;
  CurveLoop loop(true);
  loop.appendOwned(std::move(curveCopy));
  return thickenOpenCurves(&loop, out, width, unitVec, centred, useOffset, capDir);
}

Owner<CurveLoop> CurveLoop::createViaThicken_(CurveLoop* curveLoop, double thickness, XYZ const& normal) {
  Owner<CurveLoop> outline;
  if (thickenOpenCurves(curveLoop, &outline, thickness, normal, true, true))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "Input curve loop couldn't be thickened.");
  return outline;
}

Owner<CurveLoop> CurveLoop::createViaThicken_(GCurve* pCurve, double thickness, XYZ const& normal) {
  Owner<CurveLoop> outline;
  if (thickenCurve(pCurve, &outline, thickness, normal, true, true))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "Input curve couldn't be thickened.");
  return outline;
}
