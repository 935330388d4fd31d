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

// Ends of curves are numbered: 2i is the start of curve i, 2i + 1 its end.
class CurveLooper {
 public:
  Err setCurves(Arr<GCurve const*> const& curves, int* tooShort);
  Err makeLoops(OwnerArr<CurveLoop>* loops);

 private:
  // Ends that are joined form chains; at first each curve is one.
  struct CurveEnd {
    int vertex = -1;
    int nextAtVertex = -1;
    int joinedEnd = -1;
    int otherChainEnd = -1;  // of an end that ends its chain
    bool setAside = false;
  };
  struct Vertex {
    int firstEnd = -1;
    int numFreeEnds = 0;
  };

  void collectVertices();
  void joinCurves();
  void joinWhatIsClear();
  void join(int a, int b);
  void setTailsAside();
  bool appendLoop(int start, OwnerArr<CurveLoop>* loops);

  bool isFree(int end) const { return m_ends[end].joinedEnd < 0 && !m_ends[end].setAside; }
  int findFreeEnd(int vertex, int except = -1) const;

  Arr<GCurve const*> m_curves;
  std::vector<CurveEnd> m_ends;
  std::vector<Vertex> m_vertices;
  std::vector<int> m_closableEnds;  // one end of each chain that came back to its vertex
  std::vector<bool> m_curveUsed;
};

Err CurveLooper::setCurves(Arr<GCurve const*> const& curves, int* tooShort) {
  for (int i = 0; i < curves.size(); ++i) {
    if (!curves[i]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CurveLooper constructor.");
    if (!curves[i]->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded curve.");
    if (!curves[i]->isTooShort()) continue;
    if (curves[i]->isDegenerate(DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in CurveLooper constructor.");
    A_WARN(5, "Invalid input for CurveLooper constructor: unacceptably short curve.");
    if (tooShort) *tooShort = i;
    return ERR_TOO_SHORT;
  }
  m_curves = curves;
  return ERR_SUCCESS;
}

Err CurveLooper::makeLoops(OwnerArr<CurveLoop>* loops) {
  collectVertices();
  joinCurves();
  m_curveUsed.assign(m_curves.size(), false);
  for (int end = 0; end < static_cast<int>(m_ends.size()); ++end) {
    int const other = m_ends[end].otherChainEnd;
    if (other < 0 || m_curveUsed[end / 2]) continue;
    // Rather from a curve's start, so that most curves keep their sense.
    bool const startsAtOther = end % 2 == 1 && other % 2 == 0;
    if (!appendLoop(startsAtOther ? other : end, loops)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

void CurveLooper::collectVertices() {
  PointFinder finder(TessEpsCntrl().getVertexEps());
  m_ends.resize(2 * m_curves.size());
  for (int i = 0; i < static_cast<int>(m_ends.size()); ++i) {
    XYZ pnt;
    m_curves[i / 2]->getEnd(i % 2, pnt);
    int vertex = finder.find(pnt);
    if (vertex < 0) {
      vertex = static_cast<int>(m_vertices.size());
      finder.add(pnt, vertex);
      m_vertices.emplace_back();
    }
    m_ends[i] = {.vertex = vertex, .nextAtVertex = m_vertices[vertex].firstEnd, .otherChainEnd = i ^ 1};
    m_vertices[vertex].firstEnd = i;
    ++m_vertices[vertex].numFreeEnds;
    if (i % 2 == 1 && m_ends[i - 1].vertex == vertex) m_closableEnds.push_back(i);
  }
}

void CurveLooper::joinCurves() {
  joinWhatIsClear();
  // What leads nowhere hides rings that it hangs on.
  setTailsAside();
  joinWhatIsClear();
}

// Joins the last two free ends of each vertex and closes chains that came back to their vertex, until nothing is left. The
// order of the joins decides with which curve a ring starts.
void CurveLooper::joinWhatIsClear() {
  std::vector<int> vertices;
  for (int vertex = 0; vertex < static_cast<int>(m_vertices.size()); ++vertex) vertices.push_back(vertex);
  while (!vertices.empty()) {
    for (int vertex : vertices) {
      if (m_vertices[vertex].numFreeEnds != 2) continue;
      int const first = findFreeEnd(vertex);
      join(first, findFreeEnd(vertex, first));
    }
    vertices.clear();
    for (int end : m_closableEnds) {
      if (!isFree(end)) continue;
      join(end, m_ends[end].otherChainEnd);
      if (m_vertices[m_ends[end].vertex].numFreeEnds == 2) vertices.push_back(m_ends[end].vertex);
    }
    m_closableEnds.clear();
    std::sort(vertices.begin(), vertices.end());
  }
}

int CurveLooper::findFreeEnd(int vertex, int except) const {
  int end = m_vertices[vertex].firstEnd;
  while (end >= 0 && (end == except || !isFree(end))) end = m_ends[end].nextAtVertex;
  return end;
}

void CurveLooper::join(int a, int b) {
  int const farA = m_ends[a].otherChainEnd, farB = m_ends[b].otherChainEnd;
  m_ends[a].joinedEnd = b;
  m_ends[b].joinedEnd = a;
  m_vertices[m_ends[a].vertex].numFreeEnds -= 2;
  if (farA == b) return;  // a ring: both ends still tell where it starts

  m_ends[farA].otherChainEnd = farB;
  m_ends[farB].otherChainEnd = farA;
  m_ends[a].otherChainEnd = m_ends[b].otherChainEnd = -1;
  if (m_ends[farA].vertex == m_ends[farB].vertex) m_closableEnds.push_back(farA);
}

// Chains from a dead end, and those that become one with them.
void CurveLooper::setTailsAside() {
  for (int i = 0; i < static_cast<int>(m_ends.size()); ++i) {
    int tip = i;
    while (tip >= 0 && isFree(tip) && m_vertices[m_ends[tip].vertex].numFreeEnds == 1) {
      int const root = m_ends[tip].otherChainEnd;
      Vertex& vertex = m_vertices[m_ends[root].vertex];
      m_ends[tip].setAside = m_ends[root].setAside = true;
      --m_vertices[m_ends[tip].vertex].numFreeEnds;
      --vertex.numFreeEnds;
      tip = vertex.numFreeEnds == 1 ? findFreeEnd(m_ends[root].vertex) : -1;
    }
  }
}

bool CurveLooper::appendLoop(int start, OwnerArr<CurveLoop>* loops) {
  int const last = m_ends[start].otherChainEnd;
  std::vector<ChainedCurve> chain;
  for (int end = start;; end = m_ends[end ^ 1].joinedEnd) {
    chain.push_back({m_curves[end / 2], end % 2 == 1});
    m_curveUsed[end / 2] = true;
    if ((end ^ 1) == last) break;
  }
  Owner<CurveLoop> loop = makeLoopOfCopies(chain, m_ends[start].joinedEnd != last);
  if (!loop) return false;
  loops->append(std::move(loop));
  return true;
}

}

Err getCurveLoopsFromCurves(Arr<GCurve const*> const& curves, OwnerArr<CurveLoop>* loops, int* tooShort) {
  if (s_useOldGetCurveLoopsFromCurves.isSet()) return getCurveLoopsFromCurvesOLD(curves, loops, tooShort);
  if (tooShort) *tooShort = -1;
  if (!loops) return A_FAIL(ERR_FAILURE, 5, "Invalid input for CurveLooper::execute.");
  loops->clear();
  CurveLooper looper;
  return looper.setCurves(curves, tooShort) || looper.makeLoops(loops) ? ERR_FAILURE : ERR_SUCCESS;
}
