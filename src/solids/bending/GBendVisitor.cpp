/*
 * Walks a tree of graphics nodes and builds a bent copy of it. The action map picks a visit method
 * by node type; the method makes a bent node, and finishGNode hangs it under m_pCurrentParent or,
 * without a parent, puts it in the root slot. Visitors made on the way down copy their parent's
 * pointers and so share that slot and the helper. A node that can't be bent is reported through
 * noteResult and left out, while the walk goes on.
 */
#include "solids/bending/GBendVisitor.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeometryServices.h"
#include "history/GeomHistComputer.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GGroup.h"
#include "solids/bending/BendLinearInterpolationOfNormals.h"
#include "solids/bending/GNodeAttributeSurfacePatternBender.h"
#include "solids/bending/GeometryBender.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GBendVisitor";

// Both flags can become true in one walk, as neither is reset here.
void GBendVisitorHelper::registerResult(GNode const&, bool success) {
  (success ? m_someSucceeded : m_someFailed) = true;
}

GBendVisitor::GBendVisitor(GeometryBender const& bender, FillPatternTableInterface const* fillPatternTable)
    : m_ppGNode(&m_pGNode), m_pBender(&bender), m_pFillPatternTableInterface(fillPatternTable) {}

// m_ppGNode keeps pointing into the first visitor, so that one must outlive the visitors derived
// from it.
GBendVisitor::GBendVisitor(GBendVisitor const& parent, GNode const& node)
    : GVisitor(parent, node),
      m_pCurrentParent(parent.m_pCurrentParent),
      m_ppGNode(parent.m_ppGNode),
      m_pBender(parent.m_pBender),
      m_pHelper(parent.m_pHelper),
      m_pGFilterTestData(parent.m_pGFilterTestData),
      m_pFillPatternTableInterface(parent.m_pFillPatternTableInterface) {}

GBendVisitor& GBendVisitor::setHelper(GBendVisitorHelper* helper) {
  m_pHelper = helper;
  return *this;
}

GBendVisitor& GBendVisitor::setGFilterTestData(GFilterTestData const* data) {
  m_pGFilterTestData = data;
  return *this;
}

GNode* GBendVisitor::exec(GNode const* root) {
  A_REQUIRE(root, nullptr);
  traverse(*root);
  return getGNode();
}

void GBendVisitor::traverse(GNode const& node) const {
  if (isExcluded(node)) return;
  // The node gets its own visitor, so a group that sets m_pCurrentParent changes it for its own
  // subtree and not for its siblings.
  GBendVisitor visitor(*this, node);
  s_actionMap.run(visitor, node);
}

void GBendVisitor::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) s_actionMap.run(*this, node);
}

GVisitorActionMap const GBendVisitor::s_actionMap(fillActionMap);

void GBendVisitor::fillActionMap(GVisitorActionMap& map) {
  map.set<&GBendVisitor::visitGNode>(GNT_NODE);
  map.set<&GBendVisitor::visitBRep>(GNT_BREP);
  map.set<&GBendVisitor::visitGCurve>(GNT_CURVE);
  map.set<&GBendVisitor::visitGCurveDisplayOffset>(GNT_DISPLAYOFFSET);
  map.set<&GBendVisitor::visitGGroup>(GNT_GROUP);
  map.set<&GBendVisitor::visitGRep>(GNT_REP);
  map.set<&GBendVisitor::visitGFilter>(GNT_FILTER);
  for (GNodeType const type : {GNT_ELEMENT, GNT_INSTANCE, GNT_POINT, GNT_POLYLINE, GNT_POLYMESH, GNT_TEXT})
    map.set(type, refuse);
}

// Nodes that can't be bent

static char const* getKindName(GNodeType type) {
  switch (type) {
    case GNT_BREP:
      return "GBRep";
    case GNT_ELEMENT:
      return "GElement";
    case GNT_INSTANCE:
      return "GInstance";
    case GNT_POINT:
      return "GPoint";
    case GNT_POLYMESH:
      return "GPolyMesh";
    case GNT_TEXT:
      return "GText";
    default:
      return "gnode";
  }
}

void GBendVisitor::refuse(GVisitor& visitor, GNode& node, GNodeType type) {
  A_WARN(8, "%s not supported by GBendVisitor", getKindName(type));
  static_cast<GBendVisitor&>(visitor).noteResult(node, /*success=*/false);
}

void GBendVisitor::noteResult(GNode const& source, bool success) const {
  if (m_pHelper) m_pHelper->registerResult(source, success);
}

// Curves and bodies

void GBendVisitor::visitGCurve(GCurve const& curve) {
  Owner<GCurve> bent;
  if (m_pBender->bendCurve(&curve, bent)) return noteResult(curve, /*success=*/false);
  bent->assignGInfo(curve);  // a curve that was made anew has none yet
  finishGNode(curve, std::move(bent));
}

void GBendVisitor::visitBRep(GBRep& brep) {
  if (!brep.isKindOf(Geometry::s_GetARunTimeClass())) return refuse(*this, brep, GNT_BREP);
  auto const& source = static_cast<Geometry const&>(brep);
  Owner<Geometry> bent(new Geometry(source));
  GNodeAttributeSurfacePatternBender const attrSetter(*m_pBender, m_pFillPatternTableInterface);
  GeomHistComputerNoHistory const histComputer;
  if (m_pBender->bendGeometry(&source, bent, &histComputer, &attrSetter)) return noteResult(source, /*success=*/false);
  hideEdgesBetweenTangentFaces(bent.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  finishGNode(source, std::move(bent));
}

void GBendVisitor::visitGCurveDisplayOffset(GCurveDisplayOffset const& node) {
  // Without a curve there is nothing to bend, and no result is noted.
  if (!node.m_curve) return;
  Owner<GCurveDisplayOffset> bent = node.copy();
  Owner<GCurve> bentCurve;
  Owner<LinearInterpolationOfNormals> bentNormals;
  // The order counts: the normals need the bent curve, so bendCurve must have succeeded first.
  if (!node.m_normals || m_pBender->bendCurve(node.m_curve.get(), bentCurve) ||
      bendLinearInterpolationOfNormals(*m_pBender, *node.m_curve, *bentCurve, *node.m_normals, bentNormals))
    return noteResult(node, /*success=*/false);
  bentCurve->assignGInfo(*node.m_curve);
  bent->assignGInfo(node);
  bent->m_curve = std::move(bentCurve);
  bent->m_normals = std::move(bentNormals);
  finishGNode(node, std::move(bent));
}

// Groups

void GBendVisitor::visitGGroup(GGroup const& group) { finishGGroup(group, Owner<GGroup>(new GGroup)); }

void GBendVisitor::visitGRep(GRep const& rep) { finishGGroup(rep, rep.copy()); }

void GBendVisitor::visitGFilter(GFilter const& filter) {
  // With test data the filter is decided now: its subnodes go straight to the current parent if it
  // passes, and are dropped if not. Without data a filter with the same conditions is kept in the
  // result.
  if (m_pGFilterTestData) {
    if (filter.isGoodView(*m_pGFilterTestData)) filter.traverseSubnodes(*this);
    return;
  }
  Owner<GFilter> newFilter(new GFilter);
  newFilter->assignGConditions(filter);
  finishGGroup(filter, std::move(newFilter));
}

void GBendVisitor::finishGGroup(GGroup const& source, Owner<GGroup> group) {
  // The plain pointer is taken before ownership moves on. If finishGNode fails, the group is gone
  // and the pointer must not be used, hence the early return. The group is attached before its
  // subnodes, which then find it as their parent.
  GGroup* const newParent = group.get();
  newParent->assignGInfo(source);
  if (!finishGNode(source, std::move(group))) return;
  m_pCurrentParent = newParent;
  source.traverseSubnodes(*this);
}

// Takes over the node in each case: a parent or the root slot gets it, or it is deleted on
// failure. A parent with 3 subnodes gets it at index 3. The root slot holds one node, so a second
// one without a parent is refused.
bool GBendVisitor::finishGNode(GNode const& source, Owner<GNode> node) {
  if (m_pCurrentParent) {
    m_pCurrentParent->attachSubNode(node.release(), m_pCurrentParent->numSubNodes());
  } else if (*m_ppGNode) {
    return A_FAIL(false, 8, "Somehow we're copying something with no parent");
  } else {
    *m_ppGNode = node.release();
  }
  noteResult(source, /*success=*/true);
  return true;
}
