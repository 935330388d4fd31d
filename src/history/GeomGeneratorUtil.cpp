#include "history/GeomGeneratorUtil.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "history/HistTableIters.h"

static char const A_SOURCE[] = "GeomGeneratorUtil";

template <class Iter>
static void collect(Iter it, char const* kind, crs::Map<int, typename Iter::Hist>& hists) {
  for (; !it.isDone(); ++it) {
    if (it.getId() < 0) A_WARN(8, "Negative %s tag in history table.", kind);
    if (!hists.emplace(it.getId(), it.getHist()).second) A_WARN(8, "Duplicate %s tag in history table.", kind);
  }
}

GeomHistReverseLookup::GeomHistReverseLookup(GeomGenerator const& generator) {
  collect(FaceHistTableIter(generator), "Face", m_faces);
  collect(EdgeHistTableIter(generator), "Edge", m_edges);
  collect(CurveHistTableIter(generator), "Curve", m_curves);
}

template <class Hist>
static bool find(crs::Map<int, Hist> const& hists, int tag, Hist& hist) {
  auto const found = hists.find(tag);
  if (found == hists.end()) return false;
  hist = found->second;
  return true;
}

bool GeomHistReverseLookup::findFaceHistForTag(int tag, FaceHist& hist) const { return find(m_faces, tag, hist); }
bool GeomHistReverseLookup::findEdgeHistForTag(int tag, EdgeHist& hist) const { return find(m_edges, tag, hist); }
bool GeomHistReverseLookup::findCurveHistForTag(int tag, CurveHist& hist) const { return find(m_curves, tag, hist); }

int reserveTag(GeomGenerator& generator, EdgeHist const& hist) {
  int const tag = generator.getEdgeId(hist);
  return tag == -1 ? generator.updateForEdge(/*edge=*/nullptr, hist) : tag;
}

int reserveTag(GeomGenerator& generator, CurveHist const& hist) {
  int const tag = generator.getCurveId(hist);
  return tag == -1 ? generator.updateForPoint(/*point=*/nullptr, hist) : tag;
}

static Arr<ElementIdIntPair> getParents(GeomGenerator const& generator, GeomHistReverseLookup const& keys, int tag) {
  Arr<ElementIdIntPair> parents;
  FaceHist face;
  EdgeHist edge;
  CurveHist curve;
  if (keys.findFaceHistForTag(tag, face))
    generator.getParentNodes(face, parents);
  else if (keys.findEdgeHistForTag(tag, edge))
    generator.getParentNodes(edge, parents);
  else if (keys.findCurveHistForTag(tag, curve))
    generator.getParentNodes(curve, parents);
  return parents;
}

void getAllParentNodes(GeomGenerator const& generator, ElementId element, crs::Set<ElementIdIntPair>& nodes) {
  GeomHistReverseLookup const keys(generator);
  GeomTable const& geomTable = generator.getGeomTable();
  crs::Set<ElementIdIntPair> found;
  for (ElementIdIntPair const& node : nodes) {
    bool const isOwn = node.m_int <= geomTable.getMaxId() && geomTable.getGeomGeneratorId(node.m_int) == generator.id();
    if (node.m_id != element || !isOwn) continue;
    for (ElementIdIntPair const& parent : getParents(generator, keys, node.m_int))
      if (parent.m_id == element) found.insert(parent);
  }
  nodes.merge(found);
}

ClearGeomTablePointersOnExitScope::~ClearGeomTablePointersOnExitScope() {
  GeomTable* const geomTable = m_pGenerator ? m_pGenerator->getGeomTableForWrite() : nullptr;
  if (geomTable) geomTable->clearGeomPointersForGeneratorId(m_pGenerator->id());
}
