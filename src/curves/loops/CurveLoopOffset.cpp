// Loops beside loops: each curve moves sideways, and what becomes of them, the sides, is made to meet again.
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/compare/CurveComparison.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CornerExtension.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/FlatLoop.h"
#include "curves/loops/LoopSurroundings.h"
#include "curves/loops/SidesBeyondStrips.h"
#include "curves/loops/TrimCurvesOptions.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

class LoopOffsetter {
 public:
  // A retry puts up with parts of a wall that are off one line by a trace, and with sides that are only almost parallel.
  LoopOffsetter(CurveLoop const& source, double distance, XYZ const& normal, bool isRetry)
      : m_source(source),
        m_distance(distance),
        m_normal(normal),
        m_isRetry(isRetry),
        m_surroundings(source, distance, normal, isRetry ? TessEpsCntrl().getShortCurveTol() : 0),
        m_loop(new CurveLoop(source.isOpen())) {}

  // Null when the sides can't be made to meet.
  Owner<CurveLoop> run();

 private:
  struct Junction {
    GCurve &before, &after;
  };

  bool makeSides();
  std::vector<Junction> getJunctions() const;
  bool isClear() const;
  bool losesSide() const;
  bool removeBuriedSides();
  bool removeDeadEnd();
  bool isDeadEnd(Junction const& junction) const;

  CurveLoop const& m_source;
  double m_distance;
  XYZ const& m_normal;
  bool m_isRetry;
  LoopSurroundings m_surroundings;
  Owner<CurveLoop> m_loop;
  std::vector<GCurve const*> m_sides;      // of all curves of the source; null: it shrank to nothing
  std::vector<GCurve const*> m_tooCurved;  // those of the source whose sides begin or end backwards
};

// Sides on one line or circle, between which something vanished, don't cross: the first one goes on to the second.
void joinOnCarrier(GCurve& before, GCurve& after) {
  XYZ end, start;
  before.getEnd(1, end);
  after.getEnd(0, start);
  CurveKind const kind = getCurveKind(before);
  TessEpsCntrl const tols;
  if ((kind != CurveKind::line && kind != CurveKind::arc) || getCurveKind(after) != kind ||
      vecDist(start, end) < tols.getVertexEps() ||
      !curvesAreCoincident(&before, &after, nullptr, nullptr, nullptr, &tols))
    return;
  double t;
  (void)before.projectPoint(start, nullptr, &t);
  if (kind == CurveKind::arc) t = putInRange(t, before.getEndParam(0) + PI, TWO_PI);
  if (t > before.getEndParam(0)) before.setEndParam(1, t);
}

Owner<CurveLoop> LoopOffsetter::run() {
  if (!makeSides()) return nullptr;
  for (Junction const& junction : getJunctions()) extendToCorner(junction.before, junction.after);
  while (true) {
    for (Junction const& junction : getJunctions()) joinOnCarrier(junction.before, junction.after);
    TrimCurvesOptions options{TessEpsCntrl()};
    if (m_isRetry) options.boundTurns();
    bool const meet = !m_loop->trimCurvesToNbrs(options, nullptr, true);
    if (meet && isClear()) return std::move(m_loop);
    bool const mayMeetNow = removeBuriedSides() || (!meet && removeDeadEnd());
    if (!mayMeetNow || m_loop->numCurves() < 2) return nullptr;
  }
}

// As where a curve rests, and bends without limit.
bool beginsOrEndsBackwards(GCurve const& side, GCurve const& curve) {
  auto const isBackwardsAt = [&](int end) {
    XYZ tangent, sideTangent;
    curve.evaluate(/*normalized=*/true, end, nullptr, nullptr, nullptr, tangent);
    side.evaluate(/*normalized=*/true, end, nullptr, nullptr, nullptr, sideTangent);
    return vecDot(tangent, sideTangent) < 0;
  };
  return isBackwardsAt(0) || isBackwardsAt(1);
}

// Curves that shrink to nothing drop out.
bool LoopOffsetter::makeSides() {
  for (Owner<GCurve> const& curve : m_source.getCurves()) {
    Err err = ERR_FAILURE;
    Owner<GCurve> side = curve ? curve->offset(m_distance, m_normal, &err) : nullptr;
    if (!side && err != ERR_SINGULAR) return false;
    m_sides.push_back(side.get());
    if (!side) continue;
    if (beginsOrEndsBackwards(*side, *curve)) m_tooCurved.push_back(curve.get());
    m_loop->appendOwned(std::move(side));
  }
  return m_loop->numCurves() > 0 || m_sides.empty();
}

std::vector<LoopOffsetter::Junction> LoopOffsetter::getJunctions() const {
  Arr<Owner<GCurve>> const& curves = m_loop->getCurves();
  std::vector<Junction> junctions;
  if (curves.size() > 1 && !m_loop->isOpen()) junctions.push_back({*curves.back(), *curves.front()});
  for (int i = 1; i < curves.size(); ++i) junctions.push_back({*curves[i - 1], *curves[i]});
  return junctions;
}

// Where a ring is too narrow for the distance, sides pass each other and come too near to the curves opposite. Open chains
// may do so anywhere.
bool LoopOffsetter::isClear() const { return m_source.isOpen() || (!m_surroundings.touch(*m_loop) && !losesSide()); }

// At the outer side of a corner the neighbour of a side that begins or ends backwards runs on to its far end. Then the loop
// comes nowhere near the side's middle, though that keeps its distance.
bool LoopOffsetter::losesSide() const {
  return std::any_of(m_tooCurved.begin(), m_tooCurved.end(), [&](GCurve const* curve) {
    Owner<GCurve> const side = curve->offset(m_distance, m_normal);  // the one in the loop has been trimmed
    LoopSurroundings const along(*m_loop, std::max(std::abs(m_distance) / 2, OUT_OF_LINE), m_normal, 0);
    return side && !m_surroundings.buryAt(*side, 0.5) && !along.buryAt(*side, 0.5);
  });
}

bool LoopOffsetter::removeBuriedSides() {
  std::vector<GCurve const*> buried;
  for (Owner<GCurve> const& side : m_loop->getCurves())
    if (m_surroundings.bury(*side)) buried.push_back(side.get());
  for (GCurve const* side : buried) m_loop->removeCurveFromLoop(side);
  return !buried.empty();
}

// The end of a narrow part has vanished, and the sides that lead there and back don't meet: the shorter one goes.
bool LoopOffsetter::removeDeadEnd() {
  for (auto const& [before, after] : getJunctions()) {
    if (!isDeadEnd({before, after})) continue;
    m_loop->removeCurveFromLoop(before.approxLength() < after.approxLength() ? &before : &after);
    return true;
  }
  return false;
}

bool LoopOffsetter::isDeadEnd(Junction const& junction) const {
  auto const& [before, after] = junction;
  auto const side = std::find(m_sides.begin(), m_sides.end(), &before);
  GCurve const* const next = side + 1 == m_sides.end() ? m_sides.front() : side[1];
  XYZ end, start, endTangent, startTangent;
  before.evaluate(true, 1, end, nullptr, nullptr, endTangent);
  after.evaluate(true, 0, start, nullptr, nullptr, startTangent);
  bool const turnsBack = m_isRetry && vecsAreParallelApprox(endTangent, startTangent) < 0;
  return next != &after && vecDist(start, end) > CurveLoop::getGapTol() &&
         !intersectCurvesNearPnt(&after, &before, start, nullptr, nullptr, nullptr, /*withinBounds1=*/turnsBack,
                                 /*withinBounds2=*/turnsBack);
}

bool isRingOf(std::initializer_list<CurveKind> kinds, CurveLoop const& loop) {
  auto const& curves = loop.getCurves();
  return !loop.isOpen() && std::all_of(curves.begin(), curves.end(), [&](Owner<GCurve> const& curve) {
    return curve && std::count(kinds.begin(), kinds.end(), getCurveKind(*curve)) > 0;
  });
}

bool isSound(CurveLoop const& loop, LoopSurroundings const& surroundings) {
  return !surroundings.touch(loop) && !loop.checkNotNbrsIntersect(/*allPairs=*/true);
}

// With less distance fewer sides vanish at once, and what is left is more likely to meet where it should.
Owner<CurveLoop> offsetInSteps(CurveLoop const& source, double distance, XYZ const& normal, int numSteps) {
  Owner<CurveLoop> loop;
  for (int step = 0; step < numSteps; ++step) {
    loop = LoopOffsetter(loop ? *loop : source, distance / numSteps, normal, /*isRetry=*/true).run();
    if (!loop) return nullptr;
  }
  LoopSurroundings const surroundings(source, distance, normal, TessEpsCntrl().getShortCurveTol());
  return isSound(*loop, surroundings) ? std::move(loop) : nullptr;
}

// Whether the loop misses a place beside a line that belongs on it. Beyond the ends of the lines, where sides are extended to
// meet, several ways are right.
template <class Predicate>
bool leavesOut(CurveLoop const& loop, CurveLoop const& lines, double distance, XYZ const& normal, Predicate belongs) {
  constexpr int NUM_STEPS = 32;
  LoopSurroundings const along(loop, OUT_OF_LINE, normal, 0);
  for (Owner<GCurve> const& line : lines.getCurves()) {
    Owner<GCurve> const side = line->offset(distance, normal);
    for (int step = 1; side && step < NUM_STEPS; ++step) {
      double const param = double(step) / NUM_STEPS;
      if (!along.buryAt(*side, param) && belongs(*side, param)) return true;
    }
  }
  return false;
}

// Where several sides vanish at once, it needn't be their neighbours that meet. The known loop, if there is one, stays unless
// it leaves out some of what is found.
Owner<CurveLoop> offsetBeyondStrips(CurveLoop const& lines, double distance, XYZ const& normal,
                                    Owner<CurveLoop> known) {
  double const trace = TessEpsCntrl().getShortCurveTol();
  LoopSurroundings const surroundings(lines, distance, normal, trace);
  auto const isFree = [&](GCurve const& side, double param) { return !surroundings.buryAt(side, param); };
  if (known && !leavesOut(*known, lines, distance, normal, isFree)) return known;

  CurveLoop left(/*open=*/false);
  for (int const i : findSidesBeyondStrips(lines, distance, normal, surroundings))
    left.appendOwned(lines.getCurves()[i]->copy());
  if (left.numCurves() < 3) return known;
  Owner<CurveLoop> found = LoopOffsetter(left, distance, normal, /*isRetry=*/true).run();
  if (!found || !isSound(*found, surroundings)) return known;
  LoopSurroundings const along(*found, trace, normal, 0);
  auto const isFound = [&](GCurve const& side, double param) { return along.buryAt(side, param); };
  return known && !leavesOut(*known, lines, distance, normal, isFound) ? std::move(known) : std::move(found);
}

}

Owner<CurveLoop> CurveLoop::createViaOffset_(CurveLoop const& given, double offsetDist, XYZ const& normal) {
  Owner<CurveLoop> const flat = layFlat(given, normal);
  CurveLoop const& other = flat ? *flat : given;
  Owner<CurveLoop> loop = LoopOffsetter(other, offsetDist, normal, /*isRetry=*/false).run();
  // Where only parts of a wall are off one line, one step does, without the roundings of many. Else many are the surest.
  // Splines would become longer and less exact with each step.
  if (!loop && isRingOf({CurveKind::line, CurveKind::arc}, other))
    for (int const numSteps : {1, 16, 8, 4, 2})
      if ((loop = offsetInSteps(other, offsetDist, normal, numSteps))) break;
  // Sides that vanished may have taken others with them.
  if ((!loop || loop->numCurves() < other.numCurves()) && isRingOf({CurveKind::line}, other))
    loop = offsetBeyondStrips(other, offsetDist, normal, std::move(loop));
  if (loop) loop->updateOpenStatus(TessEpsCntrl());
  if (!loop || (loop->isOpen() && !other.isOpen()))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "Curve loop couldn't be properly trimmed.");
  return loop;
}
