#include "VHLR/quadtree/GQuadTreeLineCreator.h"

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/draw/MeshSilhouettes.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "pictor/nodes/GCurveDisplayOffset.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GRep.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "VHLR\\GQuadTreeLineCreator";

static GVisitorActionMap const& getActions() {
  static GVisitorActionMap const actions([](GVisitorActionMap& map) {
    map.set<&GQuadTreeLineCreator::visitGBRep>(GNT_BREP);
    map.set<&GQuadTreeLineCreator::visitGCurve>(GNT_CURVE);
    map.set<&GQuadTreeLineCreator::visitGCurveDisplayOffset>(GNT_DISPLAYOFFSET);
    map.set<&GQuadTreeLineCreator::visitGEdge>(GNT_EDGE);
    map.set<&GQuadTreeLineCreator::visitGFace>(GNT_FACE);
    map.set<&GQuadTreeLineCreator::visitGFilter>(GNT_FILTER);
    map.set<&GQuadTreeLineCreator::visitGGroup>(GNT_GROUP);
    map.set<&GQuadTreeLineCreator::visitGInstance>(GNT_INSTANCE);
    map.set<&GQuadTreeLineCreator::visitGPolyLine>(GNT_POLYLINE);
    map.set<&GQuadTreeLineCreator::visitGPolyMesh>(GNT_POLYMESH);
    map.set<&GQuadTreeLineCreator::visitGTavLink>(GNT_TAVLINK);
  });
  return actions;
}

GQuadTreeLineCreator::GQuadTreeLineCreator(GQuadTree* tree, DBView const* view, GFilterTestData const* filterData,
                                           GRep* rep)
    : m_tree(tree), m_view(view), m_filterData(filterData), m_rep(rep) {}

GQuadTreeLineCreator::GQuadTreeLineCreator(GQuadTreeLineCreator const& parent, GNode const& node)
    : GVisitor(parent, node),
      m_tree(parent.m_tree),
      m_view(parent.m_view),
      m_filterData(parent.m_filterData),
      m_rep(parent.m_rep),
      m_trf(parent.m_trf) {}

GQuadTreeLineCreator::~GQuadTreeLineCreator() = default;

void GQuadTreeLineCreator::traverse(GNode const& node) const {
  if (!isExcluded(node)) getActions().run(GQuadTreeLineCreator(*this, node), node);
}

void GQuadTreeLineCreator::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) getActions().run(*this, node);
}

void GQuadTreeLineCreator::appendLines(Arr<double[3]>& pnts) {
  for (double(&pnt)[3] : pnts) m_trf.transformPoint(pnt);
  for (int i = 1; i < pnts.size(); ++i)
    (void)m_tree->append(new GQuadTreeLine(/*owner=*/nullptr, pnts[i - 1], pnts[i], m_rep, i, pnts.size()));
}

void GQuadTreeLineCreator::visitGBRep(GBRep const& brep) {
  for (GFaceIter it(&brep, /*activeOnly=*/true, /*withRegions=*/false); !it.isDone(); it.increment()) {
    GFace const* const face = it.current();
    Envelope envelope;
    if (face && !face->getEnvelope(&envelope)) visitGFace(*face);
  }
}

static bool isModuleEdge(GEdgeBase const* node) { return node && node->isKindOf(Edge::s_GetARunTimeClass()); }

// In the coordinates of the visited node.
static XYZ getTreeAxis(Trf const& toTree) {
  XYZ axis(0, 0, 1);
  Trf fromTree;
  if (toTree.getInverse(&fromTree)) return axis;
  fromTree.transformVector(axis);
  (void)axis.unit();
  return axis;
}

void GQuadTreeLineCreator::visitGFace(GFace const& face) {
  Arr<double[3]> pnts;
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    if (!isModuleEdge(loop->m_pNext)) {
      A_WARN(8, "The EdgeLoop with invalid topology was found. It possible caused a crash. Ignore.");
      continue;
    }
    for (GEdgeBase const* node = loop->m_pNext; node && !node->isLoop();) {
      GEdge const* const edge = static_cast<GEdge const*>(node);
      getEdgePointsXyz(*edge, pnts);
      appendLines(pnts);
      int const side = edge->getSide(&face);
      node = side < 0 ? nullptr : edge->m_next[side];
    }
  }
  if (face.isPlanar()) return;
  SilhouetteViewInfo const view(getTreeAxis(m_trf), ProjectionParallel, /*convexOnly=*/false,
                                /*viewDependentDetail=*/false, /*cachePushedSilhouettes=*/false,
                                /*minDisplayDistance=*/2.0);
  OwnerArr<GPolyLine> silhouettes;
  face.computeSilhouetteEdges(view, &silhouettes, nullptr, nullptr, nullptr, nullptr);
  for (int i = silhouettes.size() - 1; i >= 0; --i) {
    getGPolyLinePoints(*silhouettes[i], pnts);
    appendLines(pnts);
  }
}

void GQuadTreeLineCreator::visitGPolyMesh(GPolyMesh const& mesh) {
  FacetedTopology const* const topology = mesh.getTopology();
  FacetedTopolSilhouettesCalculator const calculator(topology ? topology : &GPolyMesh::s_defaultFacetedTopol,
                                                     ProjectionParallel, XYZ(), /*tol=*/3e-5f);
  Arr<double[3]> pnts(2);
  for (FacetedTopolBoundaryOrSilhouetteEdgeIterator it(calculator, /*alsoVisibleInner=*/false); !it.isDone();
       it.increment())
    if (it.getData(pnts[0], pnts[1])) appendLines(pnts);
}

void GQuadTreeLineCreator::visitGEdge(GEdge const& edge) {
  Arr<double[3]> pnts;
  getEdgePointsXyz(edge, pnts);
  appendLines(pnts);
}

void GQuadTreeLineCreator::visitGCurve(GCurve const& curve) {
  Arr<double[3]> pnts;
  tessellateCurveToPoints(curve, pnts);
  appendLines(pnts);
}

void GQuadTreeLineCreator::visitGPolyLine(GPolyLine const& polyline) {
  Arr<double[3]> pnts;
  getGPolyLinePoints(polyline, pnts);
  appendLines(pnts);
}

void GQuadTreeLineCreator::visitGGroup(GGroup const& group) { group.traverseSubnodes(*this); }
void GQuadTreeLineCreator::visitGCurveDisplayOffset(GCurveDisplayOffset const& node) { node.traverseSubnodes(*this); }

void GQuadTreeLineCreator::visitGFilter(GFilter const& filter) {
  if (filter.isGoodView(*m_filterData)) visitGGroup(filter);
}

void GQuadTreeLineCreator::visitGInstance(GInstance const& instance) {
  GNode const* const symbol = instance.getSymbolGRep(m_view);
  if (!symbol) return;
  Trf::concatTrf(m_trf, instance.getTrf(), &m_trf);
  traverse(*symbol);
}

void GQuadTreeLineCreator::visitGTavLink(GTavLink const&) {}
