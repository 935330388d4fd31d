// Chains curves in pairs, wherever two ends meet first.
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "curves/loops/CurveChain.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "CurveLoopUtils";

namespace {

// Ends of curves are numbered: 2i is the start of curve i, 2i + 1 its end.
class LegacyCurveLooper {
 public:
  LegacyCurveLooper(Arr<GCurve const*> const& curves) : m_curves(curves), m_vertexOf(2 * curves.size(), -1) {}

  // Joins the ends of a curve with the first free ones at their places.
  void add(int curve);
  Err makeLoops(OwnerArr<CurveLoop>* loops) const;

 private:
  struct Vertex {
    int ends[2] = {-1, -1};
  };

  // The curves behind `end`, away from its own curve; true when they lead back to it.
  bool follow(int end, std::vector<ChainedCurve>* chain, std::vector<bool>* vertexUsed) const;

  Arr<GCurve const*> const& m_curves;
  std::vector<int> m_vertexOf;  // of each end
  std::vector<Vertex> m_vertices;
  PointFinder m_halfFreeVertices{TessEpsCntrl().getVertexEps()};
};

void LegacyCurveLooper::add(int curve) {
  for (int end : {2 * curve, 2 * curve + 1}) {
    XYZ pnt;
    m_curves[curve]->getEnd(end % 2, pnt);
    int vertex = m_halfFreeVertices.find(pnt);
    if (vertex >= 0) {
      XYZ vertexPnt;
      int const first = m_vertices[vertex].ends[0];
      m_curves[first / 2]->getEnd(first % 2, vertexPnt);
      m_halfFreeVertices.remove(vertexPnt, vertex);
      m_vertices[vertex].ends[1] = end;
    } else {
      vertex = static_cast<int>(m_vertices.size());
      m_halfFreeVertices.add(pnt, vertex);
      m_vertices.push_back({{end, -1}});
    }
    m_vertexOf[end] = vertex;
  }
}

Err LegacyCurveLooper::makeLoops(OwnerArr<CurveLoop>* loops) const {
  std::vector<bool> vertexUsed(m_vertices.size(), false);
  for (size_t vertex = 0; vertex < m_vertices.size(); ++vertex) {
    if (vertexUsed[vertex]) continue;
    int const firstEnd = m_vertices[vertex].ends[0];
    std::vector<ChainedCurve> sides[2];  // before the first curve, from it outwards, and behind it
    bool const closed = follow(firstEnd, &sides[firstEnd % 2], &vertexUsed);
    if (!closed) follow(firstEnd ^ 1, &sides[1 - firstEnd % 2], &vertexUsed);

    std::vector<ChainedCurve> chain(sides[0].rbegin(), sides[0].rend());
    chain.push_back({m_curves[firstEnd / 2], false});
    chain.insert(chain.end(), sides[1].begin(), sides[1].end());
    Owner<CurveLoop> loop = makeLoopOfCopies(chain, !closed);
    if (!loop) return ERR_FAILURE;
    loops->append(std::move(loop));
  }
  return ERR_SUCCESS;
}

bool LegacyCurveLooper::follow(int end, std::vector<ChainedCurve>* chain, std::vector<bool>* vertexUsed) const {
  int const first = end / 2, forwards = end % 2;
  while (true) {
    int const vertex = m_vertexOf[end];
    (*vertexUsed)[vertex] = true;
    int const* ends = m_vertices[vertex].ends;
    int const next = ends[0] == end ? ends[1] : ends[0];
    if (next < 0) return false;
    if (next / 2 == first) return true;
    chain->push_back({m_curves[next / 2], next % 2 == forwards});
    end = next ^ 1;
  }
}

}

Err getCurveLoopsFromCurvesOLD(Arr<GCurve const*> const& curves, OwnerArr<CurveLoop>* loops, int* tooShort,
                               ShortCurveRequest const* request) {
  if (tooShort) *tooShort = -1;
  if (!loops) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getCurveLoopsFromCurvesOLD.");
  loops->clear();
  double const shortestAllowed = 2 * TessEpsCntrl().getVertexEps();
  LegacyCurveLooper looper(curves);
  for (int i = 0; i < curves.size(); ++i) {
    GCurve const* const curve = curves[i];
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Null curve.");
    bool const allowed = request && request->m_allowShortCurves && !curve->isDegenerate(shortestAllowed);
    if (!curve->isTooShort() || allowed) {
      looper.add(i);
    } else if (!curve->isDegenerate(DOUBLE_EPS)) {
      if (tooShort) *tooShort = i;
      return ERR_TOO_SHORT;
    }
  }
  return looper.makeLoops(loops);
}
