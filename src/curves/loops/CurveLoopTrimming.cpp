// Makes the curves of a loop meet that were produced independently of each other, such as the offsets of a profile.
#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/CurveCrossingTest.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveLoop";

class CurveLoopTrimmer {
 public:
  CurveLoopTrimmer(CurveLoop& loop, TrimCurvesOptions const& options, OwnerArr<GCurve>& removed);
  Err run(bool cleanUp);

 private:
  // Where the line between the ends of two neighbours takes its place.
  struct Jog {
    int position;
    Owner<GCurve> line;
  };
  struct Range {
    double start, end;
  };

  // No result: curves were removed, and what is left must be trimmed again.
  std::optional<Err> trimOnce(bool cleanUp);
  std::optional<Err> removeDetoursAndOverlaps();
  bool removeCurves(std::vector<int> positions);

  bool trimJunctions();
  bool trimJunction(int before, int after);
  bool findCrossing(int before, int after, double* paramBefore, double* paramAfter) const;
  bool bridge(int before, int after);
  void insertJogs();
  std::vector<int> boundCurves();

  std::vector<int> findDetours() const;
  bool hasCrossing(int a, int b) const { return curvesCrossNearStart(getCurve(a), getCurve(b), false); }

  GCurve& getCurve(int i) const { return *m_loop.m_curves[i]; }
  bool isRing() const { return !m_loop.isOpen() || m_options.m_enforceClosedLoop; }
  int wrap(int i) const { return (i + m_loop.numCurves()) % m_loop.numCurves(); }

  CurveLoop& m_loop;
  TrimCurvesOptions const& m_options;
  OwnerArr<GCurve>& m_removed;
  double const m_vertexTol, m_shortCurveTol;
  int m_nextJogNumber;
  int m_firstJogNumber = 0;  // of the running round

  std::vector<Range> m_ranges;  // to which the curves will be bound
  std::vector<Jog> m_jogs;
};

Err CurveLoop::trimCurvesToNbrs(TrimCurvesOptions const& options, OwnerArr<GCurve>* removed, bool cleanUp) {
  OwnerArr<GCurve> unwanted;
  return CurveLoopTrimmer(*this, options, removed ? *removed : unwanted).run(cleanUp);
}

CurveLoopTrimmer::CurveLoopTrimmer(CurveLoop& loop, TrimCurvesOptions const& options, OwnerArr<GCurve>& removed)
    : m_loop(loop),
      m_options(options),
      m_removed(removed),
      m_vertexTol(options.m_useDoubleEps ? DOUBLE_EPS : options.m_tessEpsCntrl.getVertexEps()),
      m_shortCurveTol(options.m_useDoubleEps ? DOUBLE_EPS : options.m_tessEpsCntrl.getShortCurveTol()),
      m_nextJogNumber(options.m_startJogTag) {}

Err CurveLoopTrimmer::run(bool cleanUp) {
  if (m_loop.find(nullptr) >= 0) return ERR_FAILURE;
  constexpr int MAX_ROUNDS = 51;  // a loop that needs more doesn't settle
  for (int round = 0; round < MAX_ROUNDS; ++round)
    if (std::optional<Err> const result = trimOnce(cleanUp)) return *result;
  return A_FAIL(ERR_FAILURE, 8, "Too many recursive calls to CurveLoop::trimCurvesToNbrs.");
}

std::optional<Err> CurveLoopTrimmer::trimOnce(bool cleanUp) {
  if (m_loop.numCurves() < 2) return ERR_SUCCESS;
  m_firstJogNumber = m_nextJogNumber;
  bool const trimmed = trimJunctions();
  insertJogs();
  if (!trimmed) return ERR_FAILURE;
  if (removeCurves(boundCurves())) {
    if (m_loop.numCurves() > 1) return std::nullopt;
    return m_loop.numCurves() == 0 ? ERR_ALL_REMOVED : ERR_SINGULAR;
  }
  return cleanUp ? removeDetoursAndOverlaps() : ERR_SUCCESS;
}

std::optional<Err> CurveLoopTrimmer::removeDetoursAndOverlaps() {
  double const gapTol = m_options.m_allowShortGaps ? m_shortCurveTol : m_vertexTol;
  if (!m_loop.isContinuousWithinTolerance(gapTol, ValidateIfClosed)) return ERR_FAILURE;
  if (removeCurves(findDetours())) {
    if (m_loop.numCurves() > 1) return std::nullopt;
    return ERR_FAILURE;
  }
  if (!m_options.m_removeOverlaps) return ERR_SUCCESS;

  bool leavesShortCurve = false;
  if (m_loop.removeOverlaps(m_options, m_removed, &leavesShortCurve)) return ERR_FAILURE;
  if (m_loop.numCurves() == 0) return ERR_ALL_REMOVED;
  if (!leavesShortCurve || !m_options.m_removeShortCurves) return ERR_SUCCESS;
  m_nextJogNumber = m_firstJogNumber;  // the round is run again from where it began
  return std::nullopt;
}

bool CurveLoopTrimmer::removeCurves(std::vector<int> positions) {
  std::sort(positions.begin(), positions.end());
  positions.erase(std::unique(positions.begin(), positions.end()), positions.end());
  for (int position : positions) m_removed.append(std::move(m_loop.m_curves[position]));
  auto const kept =
      std::remove_if(m_loop.m_curves.begin(), m_loop.m_curves.end(), [](auto const& curve) { return !curve; });
  m_loop.m_curves.resize(static_cast<int>(kept - m_loop.m_curves.begin()));
  return !positions.empty();
}

bool CurveLoopTrimmer::trimJunctions() {
  m_ranges.clear();
  m_jogs.clear();
  int const count = m_loop.numCurves();
  for (int i = 0; i < count; ++i) m_ranges.push_back({getCurve(i).getEndParam(0), getCurve(i).getEndParam(1)});

  for (int i = isRing() ? 0 : 1; i < count; ++i)
    if (!trimJunction(wrap(i - 1), i)) return false;
  return true;
}

bool CurveLoopTrimmer::trimJunction(int before, int after) {
  double paramBefore, paramAfter;
  if (!findCrossing(before, after, &paramBefore, &paramAfter)) return bridge(before, after);
  m_ranges[before].end = paramBefore;
  m_ranges[after].start = paramAfter;
  return true;
}

bool CurveLoopTrimmer::findCrossing(int before, int after, double* paramBefore, double* paramAfter) const {
  GCurve const &prev = getCurve(before), &curr = getCurve(after);
  XYZ end, start, endTangent, startTangent;
  prev.evaluate(true, 1, end, nullptr, nullptr, endTangent);
  curr.evaluate(true, 0, start, nullptr, nullptr, startTangent);
  if (m_options.m_connectNonInt && !m_options.m_bPreferIntersectionBeforeAddJog &&
      vecsAreParallel(startTangent, endTangent))
    return false;

  // Ends as near as this keep their parameters to the last digit.
  constexpr double SAME_POINT_SQR = 0.1 * DOUBLE_EPS * DOUBLE_EPS;
  if (vecDistSqr(start, end) < SAME_POINT_SQR) {
    *paramBefore = prev.getEndParam(1);
    *paramAfter = curr.getEndParam(0);
    return true;
  }

  double const allowed = m_options.m_allowedJogsOverGaps > 0 ? m_options.m_allowedJogsOverGaps * vecDist(start, end)
                                                             : m_options.m_absAllowedJogsOverGaps;
  double const nearTol = std::max(allowed, m_shortCurveTol);
  IntersectCurvesNearPntOptions options;
  options.preferWithinBounds = m_options.m_preferPntsWithinCurveBounds;
  options.extendAtEnds = m_options.m_bPreferIntersectionBeforeAddJog;
  options.maxExtension = nearTol;
  XYZ crossing;
  if (!intersectCurvesNearPnt(&curr, &prev, start, crossing, paramAfter, paramBefore, /*withinBounds1=*/false,
                              /*withinBounds2=*/false, &options))
    return false;
  curr.adjustParamForPeriodicities(paramAfter);
  prev.adjustParamForPeriodicities(paramBefore);
  if (m_options.m_boundTurns && vecsAreParallelApprox(startTangent, endTangent) < 0 &&
      (!curr.isParamWithin(*paramAfter) || !prev.isParamWithin(*paramBefore)))
    return false;
  if (!m_options.m_addJogsIfNotWithin) return true;

  bool const suitsCurr = *paramAfter > curr.getEndParam(0) - DOUBLE_EPS || vecDist(crossing, start) < nearTol;
  bool const suitsPrev = *paramBefore < prev.getEndParam(1) + DOUBLE_EPS || vecDist(crossing, end) < nearTol;
  bool const areLines = prev.curveType() == GCT_LINE && curr.curveType() == GCT_LINE;
  return (suitsCurr && suitsPrev) ||
         (m_options.m_alwaysIntersectPerpLines && areLines && std::abs(vecDot(startTangent, endTangent)) <= DOUBLE_EPS);
}

// What doesn't cross needs a jog, unless the ends are near enough as they are.
bool CurveLoopTrimmer::bridge(int before, int after) {
  GCurve const &prev = getCurve(before), &curr = getCurve(after);
  XYZ end, start;
  prev.getEnd(1, end);
  curr.getEnd(0, start);
  double const gap = vecDist(start, end);
  if (gap < m_vertexTol) return true;
  if (gap < m_shortCurveTol) return m_options.m_allowShortGaps;
  if (!m_options.m_connectNonInt) return false;

  Owner<GCurve> line(new GLine(end, start));
  int const number = m_nextJogNumber++;
  GapTagHelper* const tagger = m_options.m_pGapTagHelper;
  line->setTag(tagger ? tagger->getJogTag(line.get(), number, prev.getTag(), curr.getTag()) : number);
  m_jogs.push_back({after, std::move(line)});
  return true;
}

void CurveLoopTrimmer::insertJogs() {
  if (m_jogs.empty()) return;
  Arr<Owner<GCurve>> curves;
  std::vector<Range> ranges;
  auto jog = m_jogs.begin();
  for (int i = 0; i < m_loop.numCurves(); ++i) {
    if (jog != m_jogs.end() && jog->position == i) {
      jog->position = curves.size();
      ranges.push_back({jog->line->getEndParam(0), jog->line->getEndParam(1)});
      curves.append(std::move(jog->line));
      ++jog;
    }
    ranges.push_back(m_ranges[i]);
    curves.append(std::move(m_loop.m_curves[i]));
  }
  m_loop.m_curves.swap(curves);
  m_ranges.swap(ranges);
}

// Returns the curves that were trimmed away from both sides.
std::vector<int> CurveLoopTrimmer::boundCurves() {
  std::vector<int> useless;
  for (int i = 0; i < m_loop.numCurves(); ++i) {
    auto const [start, end] = m_ranges[i];
    if (start - DOUBLE_EPS > end) {
      useless.push_back(i);
      continue;
    }
    getCurve(i).boundCurve(start, std::max(start, end));
    if (m_options.m_removeShortCurves && getCurve(i).isTooShort()) useless.push_back(i);
  }
  return useless;
}

// A jog that crosses the curve after next, on either side, makes what lies between them a detour.
std::vector<int> CurveLoopTrimmer::findDetours() const {
  std::vector<int> useless;
  int const numJogs = static_cast<int>(m_jogs.size());
  for (int q = 0; q < numJogs; ++q) {
    int const jog = m_jogs[q].position;
    int const jogBefore = m_jogs[(q + numJogs - 1) % numJogs].position, jogAfter = m_jogs[(q + 1) % numJogs].position;
    for (int side : {-1, 1}) {
      bool const leavesChain = jog + 2 * side < 0 || jog + 2 * side >= m_loop.numCurves();
      if (leavesChain && !isRing()) continue;
      int const crossed = wrap(jog + 2 * side), opposite = wrap(jog - side);
      if (crossed == jog || crossed == wrap(jog + 1) || crossed == wrap(jog - 1) || !hasCrossing(jog, crossed))
        continue;
      useless.push_back(wrap(jog + side));
      if (crossed == jogBefore || crossed == jogAfter) {
        useless.insert(useless.end(), {crossed, jog});
        if (crossed == jogAfter) ++q;
        break;
      }
      if (crossed != opposite && crossed != wrap(opposite - 1) && hasCrossing(opposite, crossed)) {
        useless.push_back(jog);
        break;
      }
    }
  }
  return useless;
}
