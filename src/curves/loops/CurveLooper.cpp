// Chains curves where it is clear which ones belong together.
#include <algorithm>
#include <vector>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "curves/loops/CurveChain.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "CurveLoopUtils";

static DebugModes::DebugMode const s_useOldGetCurveLoopsFromCurves(
    "UseOldGetCurveLoopsFromCurves", 5, "Forces use of old version of getCurveLoopsFromCurves()");

namespace {

// One end of a curve. The start of curve i has the index 2i, its end 2i + 1.
struct CurveEnd {
  int m_curveIdx;
  int m_end;
  int m_vertexIdx;
  int m_linkedEnd;     // -1: not linked
  int m_otherLoopEnd;  // the far end of the chain that this one ends; -1 inside a chain
};

// A place where curves end.
class CurveLooperVertex {
 public:
  void addCurveEnd(int idx) {
    if (m_numCurveEnds < 2)
      (m_numCurveEnds == 0 ? m_firstCurveEnd : m_secondCurveEnd) = idx;
    else
      m_moreCurveEnds.append(idx);
    ++m_numCurveEnds;
    ++m_numUnlinked;
    ++m_numUnlinkedActive;
  }
  // In the order of arrival.
  int getCurveEnd(int k) const { return k == 0 ? m_firstCurveEnd : k == 1 ? m_secondCurveEnd : m_moreCurveEnds[k - 2]; }

  int m_numCurveEnds = 0;
  int m_numUnlinked = 0;
  int m_numUnlinkedActive = 0;  // of curves that aren't set aside
  bool m_active = true;         // false once there is nothing left to link

 private:
  int m_firstCurveEnd = -1, m_secondCurveEnd = -1;
  Arr<int> m_moreCurveEnds;  // most vertices have none
};

class CurveLooper {
 public:
  CurveLooper(Arr<GCurve const*> const& curves, Err* err, int* tooShort);
  Err execute(OwnerArr<CurveLoop>* loops);

 private:
  struct CurveSlot {
    GCurve const* m_curve;
    bool m_active;  // false while its chain is set aside
  };

  Err collectVertices();
  void linkCurves();
  void runLinkingPhase();
  void linkPairs();
  void closeChainsAtVertices();
  void linkCurveEnds(int a, int b, CurveLooperVertex& vertex);
  bool allVertsHaveAtMostOneUnlinkedCurveEnd() const;
  bool inactivateTails();
  void inactivateChain(int start);
  void reactivateTails();
  Err constructCurveLoops(OwnerArr<CurveLoop>* loops);
  Err appendCurveLoop(int start, OwnerArr<CurveLoop>* loops);

  bool isUnlinkedAndActive(int end) const {
    return m_curveEnds[end].m_linkedEnd < 0 && m_curveSlots[m_curveEnds[end].m_curveIdx].m_active;
  }
  CurveLooperVertex& getVertexOf(int end) { return m_vertices[m_curveEnds[end].m_vertexIdx]; }

  Arr<CurveSlot> m_curveSlots;
  Arr<CurveEnd> m_curveEnds;
  std::vector<CurveLooperVertex> m_vertices;  // in the order in which the curves reach them
  bool m_changed = false;                     // by the running pass
  std::vector<bool> m_curveUsed;
};

CurveLooper::CurveLooper(Arr<GCurve const*> const& curves, Err* err, int* tooShort) {
  *err = ERR_FAILURE;
  for (int i = 0; i < curves.size(); ++i) {
    if (!curves[i]) {
      *err = A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveLooper constructor.");
      return;
    }
    if (!curves[i]->isTooShort()) {
      m_curveSlots.append({curves[i], true});
    } else if (!curves[i]->isDegenerate(DOUBLE_EPS)) {
      if (tooShort) *tooShort = i;
      *err = A_FAIL(ERR_TOO_SHORT, 5, "Invalid input for CurveLooper constructor: unacceptably short curve.");
      return;
    }
  }
  if (m_curveSlots.size() != curves.size()) {
    A_WARN(5, "Inconsistency in CurveLooper constructor.");
    return;
  }
  for (int i = 0; i < 2 * curves.size(); ++i)
    m_curveEnds.append(
        {.m_curveIdx = i / 2, .m_end = i % 2, .m_vertexIdx = -1, .m_linkedEnd = -1, .m_otherLoopEnd = i ^ 1});
  m_curveUsed.resize(curves.size());
  *err = ERR_SUCCESS;
}

Err CurveLooper::execute(OwnerArr<CurveLoop>* loops) {
  if (Err const err = collectVertices()) return err;
  linkCurves();
  return constructCurveLoops(loops);
}

Err CurveLooper::collectVertices() {
  PointFinder finder(TessEpsCntrl().getVertexEps());
  for (int i = 0; i < m_curveEnds.size(); ++i) {
    CurveEnd& end = m_curveEnds[i];
    GCurve const& curve = *m_curveSlots[end.m_curveIdx].m_curve;
    if (!curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded curve.");
    XYZ pnt;
    curve.getEnd(end.m_end, pnt);
    end.m_vertexIdx = finder.find(pnt);
    if (end.m_vertexIdx < 0) {
      end.m_vertexIdx = static_cast<int>(m_vertices.size());
      finder.add(pnt, end.m_vertexIdx);
      m_vertices.emplace_back();
    }
    m_vertices[end.m_vertexIdx].addCurveEnd(i);
  }
  return ERR_SUCCESS;
}

void CurveLooper::linkCurves() {
  runLinkingPhase();
  // What leads nowhere hides rings that it hangs on.
  if (allVertsHaveAtMostOneUnlinkedCurveEnd() || !inactivateTails()) return;
  runLinkingPhase();
  reactivateTails();
}

void CurveLooper::runLinkingPhase() {
  do {
    m_changed = false;
    linkPairs();
    closeChainsAtVertices();
  } while (m_changed && !allVertsHaveAtMostOneUnlinkedCurveEnd());
}

void CurveLooper::linkPairs() {
  for (CurveLooperVertex& vertex : m_vertices) {
    if (!vertex.m_active) continue;
    if (vertex.m_numUnlinked < 2) vertex.m_active = false;
    if (vertex.m_numUnlinked < 2 || vertex.m_numUnlinkedActive != 2) continue;
    int pair[2], numFound = 0;
    for (int k = 0; numFound < 2; ++k)
      if (isUnlinkedAndActive(vertex.getCurveEnd(k))) pair[numFound++] = vertex.getCurveEnd(k);
    linkCurveEnds(pair[0], pair[1], vertex);
  }
}

// Where more than two ends wait, a chain that came back to its vertex belongs to itself.
void CurveLooper::closeChainsAtVertices() {
  for (CurveLooperVertex& vertex : m_vertices) {
    if (!vertex.m_active || vertex.m_numUnlinked <= 2) continue;
    for (int k = 0; k < vertex.m_numCurveEnds; ++k) {
      int const end = vertex.getCurveEnd(k);
      if (!isUnlinkedAndActive(end)) continue;
      int const other = m_curveEnds[end].m_otherLoopEnd;
      if (&getVertexOf(other) == &vertex) linkCurveEnds(end, other, vertex);
    }
  }
}

void CurveLooper::linkCurveEnds(int a, int b, CurveLooperVertex& vertex) {
  int const farA = m_curveEnds[a].m_otherLoopEnd, farB = m_curveEnds[b].m_otherLoopEnd;
  m_curveEnds[a].m_linkedEnd = b;
  m_curveEnds[b].m_linkedEnd = a;
  // The ends that close a ring still tell where it starts.
  if (farA != b) {
    m_curveEnds[farA].m_otherLoopEnd = farB;
    m_curveEnds[farB].m_otherLoopEnd = farA;
    m_curveEnds[a].m_otherLoopEnd = m_curveEnds[b].m_otherLoopEnd = -1;
  }
  vertex.m_numUnlinked -= 2;
  vertex.m_numUnlinkedActive -= 2;
  if (vertex.m_numUnlinked < 2) vertex.m_active = false;
  m_changed = true;
}

bool CurveLooper::allVertsHaveAtMostOneUnlinkedCurveEnd() const {
  return std::all_of(m_vertices.begin(), m_vertices.end(),
                     [](CurveLooperVertex const& vertex) { return vertex.m_numUnlinked <= 1; });
}

// Sets chains from a dead end aside, and later ones that lead nowhere without them. Which loops come out of tails that
// branch depends on that one sweep in the order of the curves.
bool CurveLooper::inactivateTails() {
  bool hasTails = false;
  for (int i = 0; i < m_curveEnds.size(); ++i) {
    if (!isUnlinkedAndActive(i) || getVertexOf(m_curveEnds[i].m_otherLoopEnd).m_numUnlinkedActive != 1) continue;
    inactivateChain(i);
    hasTails = true;
  }
  return hasTails;
}

void CurveLooper::inactivateChain(int start) {
  int const last = m_curveEnds[start].m_otherLoopEnd;
  --getVertexOf(start).m_numUnlinkedActive;
  --getVertexOf(last).m_numUnlinkedActive;
  for (int end = start;; end = m_curveEnds[end ^ 1].m_linkedEnd) {
    m_curveSlots[m_curveEnds[end].m_curveIdx].m_active = false;
    if ((end ^ 1) == last) return;
  }
}

void CurveLooper::reactivateTails() {
  for (CurveSlot& slot : m_curveSlots) slot.m_active = true;
  for (CurveLooperVertex& vertex : m_vertices) vertex.m_numUnlinkedActive = vertex.m_numUnlinked;
}

Err CurveLooper::constructCurveLoops(OwnerArr<CurveLoop>* loops) {
  for (int i = 0; i < m_curveEnds.size(); ++i) {
    CurveEnd const& end = m_curveEnds[i];
    if (end.m_otherLoopEnd < 0 || m_curveUsed[end.m_curveIdx]) continue;
    // Rather from a curve's start, so that most curves keep their sense.
    bool const startsAtOther = end.m_end == 1 && m_curveEnds[end.m_otherLoopEnd].m_end == 0;
    if (Err const err = appendCurveLoop(startsAtOther ? end.m_otherLoopEnd : i, loops)) return err;
  }
  return ERR_SUCCESS;
}

Err CurveLooper::appendCurveLoop(int start, OwnerArr<CurveLoop>* loops) {
  int const last = m_curveEnds[start].m_otherLoopEnd;
  std::vector<ChainedCurve> chain;
  for (int end = start;; end = m_curveEnds[end ^ 1].m_linkedEnd) {
    int const curveIdx = m_curveEnds[end].m_curveIdx;
    chain.push_back({m_curveSlots[curveIdx].m_curve, m_curveEnds[end].m_end == 1});
    m_curveUsed[curveIdx] = true;
    if ((end ^ 1) == last) break;
  }
  Owner<CurveLoop> loop = makeLoopOfCopies(chain, m_curveEnds[start].m_linkedEnd != last);
  if (!loop) return ERR_FAILURE;
  loops->append(std::move(loop));
  return ERR_SUCCESS;
}

}

Err getCurveLoopsFromCurves(Arr<GCurve const*> const& curves, OwnerArr<CurveLoop>* loops, int* tooShort) {
  if (s_useOldGetCurveLoopsFromCurves.isSet()) return getCurveLoopsFromCurvesOLD(curves, loops, tooShort);
  if (tooShort) *tooShort = -1;
  if (!loops) return A_FAIL(ERR_FAILURE, 5, "Invalid input for CurveLooper::execute.");
  loops->clear();
  Err err;
  CurveLooper looper(curves, &err, tooShort);
  return err || looper.execute(loops) ? ERR_FAILURE : ERR_SUCCESS;
}
