#include "booleans/solid/VertexInfo.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanUtils";

namespace {

constexpr double SAME_PARAM = 1e-9;

Err getXyz(PntOnEdge const& pnt, XYZ& xyz) {
  return pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr) ? ERR_FAILURE : ERR_SUCCESS;
}

// Whether two points of one edge are at one place on its faces, whatever their edge parameters say.
bool agreeOnFaces(Edge const& edge, EdgePnt const& pnt, EdgePnt const& other, double tol) {
  XYZ xyz[2], otherXyz[2];
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    if (!face) continue;
    face->evaluate(pnt[side], xyz[side]);
    face->evaluate(other[side], otherXyz[side]);
  }
  for (int side : {0, 1})
    for (int otherSide : {0, 1}) {
      if (!edge.getFace(side) || !edge.getFace(otherSide)) continue;
      if (vecDist(xyz[side], otherXyz[otherSide]) > tol) return false;
    }
  return true;
}

}

Arr<PntOnEdge>* VertexInfo::getList(int list) {
  if (list == PoeGeom0Edge || list == PoeGeom1Edge) return &m_pntsOnEdges[list];
  return list == PoeIntersectionEdge ? &m_pntsOnIntEdges : nullptr;
}

Err VertexInfo::addPntOnEdge(int list, PntOnEdge const& pnt, double tol, bool* added, int* idx) {
  if (added) *added = false;
  if (idx) *idx = -1;
  Arr<PntOnEdge>* const pnts = getList(list);
  if (!pnts || !pnt.m_pEdge) return ERR_BAD_ARGUMENTS;
  XYZ xyz, listedXyz;
  if (getXyz(pnt, xyz)) return ERR_FAILURE;

  auto const listed =
      std::find_if(pnts->begin(), pnts->end(), [&](PntOnEdge const& other) { return other.m_pEdge == pnt.m_pEdge; });
  int const place = static_cast<int>(listed - pnts->begin());
  if (listed == pnts->end()) {
    pnts->append(pnt);
    if (added) *added = true;
  } else {
    if (getXyz(*listed, listedXyz)) return ERR_FAILURE;
    if (vecDist(xyz, listedXyz) > tol) {
      if (!agreeOnFaces(*pnt.m_pEdge, pnt.m_edgePnt, listed->m_edgePnt, tol))
        return A_FAIL(ERR_FAILURE, 5, "VertexInfo::addPntOnEdge: input point differs from stored point on same edge.");
      A_WARN(5, "VertexInfo::addPntOnEdge: inaccurate edge parameter(s) may cause problems.");
    }
  }
  if (idx) *idx = place;
  return ERR_SUCCESS;
}

PntOnEdge* VertexInfo::getPntOnEdge(int flatIdx, POEType* list) {
  if (flatIdx < 0) return A_FAIL(nullptr, 5, "Invalid input for VertexInfo::getPntOnEdge");
  for (POEType type : {PoeGeom0Edge, PoeGeom1Edge, PoeIntersectionEdge}) {
    Arr<PntOnEdge>& pnts = *getList(type);
    if (flatIdx < pnts.size()) {
      if (list) *list = type;
      return &pnts[flatIdx];
    }
    flatIdx -= pnts.size();
  }
  return A_FAIL(nullptr, 5, "Input index is too large in VertexInfo::getPntOnEdge.");
}

PntOnEdge const* VertexInfo::getPntOnEdge(int flatIdx, POEType* list) const {
  return const_cast<VertexInfo*>(this)->getPntOnEdge(flatIdx, list);
}

int VertexInfo::getNumPntsOnEdge() const {
  return m_pntsOnEdges[0].size() + m_pntsOnEdges[1].size() + m_pntsOnIntEdges.size();
}

void VertexInfo::getAllPntsOnEdge(Arr<PntOnEdge>& pnts) const {
  pnts.clear();
  for (Arr<PntOnEdge> const* list : {&m_pntsOnEdges[0], &m_pntsOnEdges[1], &m_pntsOnIntEdges}) pnts.appendAll(*list);
}

Err VertexInfo::replaceEdgeSplitAtVertex(Edge const* oldEdge, Edge* first, Edge* second) {
  for (int list : {PoeGeom0Edge, PoeGeom1Edge, PoeIntersectionEdge}) {
    Arr<PntOnEdge>& pnts = *getList(list);
    int const numPnts = pnts.size();
    for (int i = 0; i < numPnts; ++i) {
      if (pnts[i].m_pEdge != oldEdge) continue;
      EdgePnt const edgePnt = pnts[i].m_edgePnt;
      pnts[i] = PntOnEdge(first, 1, edgePnt);
      pnts.append(PntOnEdge(second, 0, edgePnt));
    }
  }
  return ERR_SUCCESS;
}

Err VertexInfo::reparametrizeForEdgeSplit(Edge const* oldEdge, double t, Edge* first, Edge* second) {
  for (int list : {PoeGeom0Edge, PoeGeom1Edge, PoeIntersectionEdge}) {
    for (PntOnEdge& pnt : *getList(list)) {
      if (pnt.m_pEdge != oldEdge) continue;
      double const param = pnt.m_edgeParam;
      if (std::abs(param - t) <= SAME_PARAM)
        return A_FAIL(ERR_FAILURE, 5, "Internal error: nearly coincident VertexInfos.");
      bool const isInFirst = param < t;
      pnt.m_pEdge = isInFirst ? first : second;
      pnt.m_edgeParam = isInFirst ? param / t : (param - t) / (1 - t);
    }
  }
  return ERR_SUCCESS;
}
