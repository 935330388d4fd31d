#include "gnodeutil/visitors/FirstRayIntersector.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/visitors/ProjectedCurvesIntersect.h"
#include "gnodeutil/visitors/RayWalk.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/draw/GArray.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GRep.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FirstRayIntersector";

struct FirstRayIntersectorSharedData : RayWalk {
  bool m_stopAtFirstFace;
  bool m_hasProjectionDir;
  XYZ m_projectionDir;  // of any length
  double m_tolerance;
  double m_minParam;
  Face const** m_pFace;
  double* m_pParam;  // a hit must lie below
  Trf* m_pTrf;
  Outline* m_pOutline;
  double* m_pDot;

  // Stand in for outputs that the caller owes us: nothing lies below this parameter.
  Face const* m_noFace = nullptr;
  double m_noParam = -UNSET_DOUBLE;

  bool accepts(double param) const { return m_minParam <= param && param < *m_pParam; }
};

namespace {

class FirstRayTrfScope {
 public:
  explicit FirstRayTrfScope(FirstRayIntersectorSharedData& data)
      : m_data(data), m_base(data), m_projectionDir(data.m_projectionDir), m_tolerance(data.m_tolerance) {}
  ~FirstRayTrfScope() {
    m_data.m_projectionDir = m_projectionDir;
    m_data.m_tolerance = m_tolerance;
  }

  bool applyTrf(Trf const& trf) {
    Trf inverse;
    if (!m_base.applyTrf(trf, &inverse)) return false;
    if (trf.isIdentity()) return true;
    inverse.transformVector(m_data.m_projectionDir);
    double scale = 1;
    (void)inverse.isConformal(nullptr, &scale);
    if (!(scale > 1 - DOUBLE_EPS && scale < 1 + DOUBLE_EPS)) A_WARN(8, "Code coverage: Non-trivial transform found!");
    m_data.m_tolerance *= scale;
    return true;
  }

 private:
  FirstRayIntersectorSharedData& m_data;
  RayTrfScope m_base;
  XYZ const m_projectionDir;
  double const m_tolerance;
};

}

static void initFirstRayIntersectorActionMap(GVisitorActionMap& map) {
  map.set<&FirstRayIntersector::visitGArray>(GNT_ARRAY);
  map.set<&FirstRayIntersector::visitGeometry>(GNT_BREP);
  map.set<&FirstRayIntersector::visitGCurve>(GNT_CURVE);
  map.set<&FirstRayIntersector::visitFace>(GNT_FACE);
  map.set<&FirstRayIntersector::visitGFilter>(GNT_FILTER);
  map.set<&FirstRayIntersector::visitGInstance>(GNT_INSTANCE);
  map.set<&FirstRayIntersector::visitGRep>(GNT_REP);
  map.set<&FirstRayIntersector::visitGTavLink>(GNT_TAVLINK);
}
GVisitorActionMap const FirstRayIntersector::_m_actionMap(initFirstRayIntersectorActionMap);

FirstRayIntersector::FirstRayIntersector(GCurve const* ray, GFilterTestData const& filterTestData,
                                         Arr<double[3]> const* clipPlanes, DrawFilter const* drawFilter,
                                         DBView const* view, bool stopAtFirstFace, double const* projectionDir,
                                         double tolerance, Face const** face, double* param, Trf* trf, GPick* pick,
                                         Outline* outline, double* dot)
    : m_sharedData(new FirstRayIntersectorSharedData) {
  FirstRayIntersectorSharedData& data = *m_sharedData;
  data.m_ray = ray->copy();
  data.m_filterTestData = filterTestData;
  data.m_clipPlanes = clipPlanes;
  data.m_drawFilter = drawFilter;
  data.m_view = view;
  data.m_stopAtFirstFace = stopAtFirstFace;
  data.m_hasProjectionDir = projectionDir;
  if (projectionDir) data.m_projectionDir = projectionDir;
  data.m_tolerance = tolerance;
  data.m_minParam = data.m_ray->getEndParam(0);
  data.m_pFace = face ? face : &data.m_noFace;
  data.m_pParam = param ? param : &data.m_noParam;
  data.m_pTrf = trf;
  data.m_pOutline = outline;
  data.m_pDot = dot;
  *data.m_pFace = nullptr;
  A_REQUIRE(face && param && !pick);
}

FirstRayIntersector::FirstRayIntersector(FirstRayIntersector const& parent, GNode const& node)
    : GVisitor(parent, node), m_sharedData(parent.m_sharedData) {}

FirstRayIntersector::~FirstRayIntersector() {
  if (!m_pNode) delete m_sharedData;
}

void FirstRayIntersector::visitChildNode(FirstRayIntersector const& parent, GNode const& node) {
  _m_actionMap.run(FirstRayIntersector(parent, node), node);
}

void FirstRayIntersector::traverse(GNode const& node) const {
  if (!isExcluded(node)) visitChildNode(*this, node);
}

void FirstRayIntersector::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) _m_actionMap.run(*this, node);
}

bool FirstRayIntersector::isExcluded(GNode const& node) const {
  return (m_sharedData->m_stopAtFirstFace && *m_sharedData->m_pFace) || m_sharedData->isNodeExcluded(node, getDBView());
}

DBView const* FirstRayIntersector::getDBView() const { return m_sharedData->m_view; }
GFilterTestData& FirstRayIntersector::getGFilterTestData() const { return m_sharedData->m_filterTestData; }

void FirstRayIntersector::enableTransparencyChecks(StyleSettings const* settings, bool enable) {
  m_sharedData->m_transparency.setStyleSettings(settings);
  m_sharedData->m_checkTransparency = enable && m_sharedData->m_transparency.hasTables();
}

void FirstRayIntersector::setOvrMaterialId(ElementId id) { m_sharedData->m_transparency.m_ovrMaterialId = id; }
bool FirstRayIntersector::isFaceTransparent(Face const& face) const {
  return m_sharedData->m_transparency.isTransparent(face);
}
bool FirstRayIntersector::isPointClippedOut(XYZ const& pnt) const { return m_sharedData->isPointClippedOut(pnt); }

// --- Nodes with something below them

void FirstRayIntersector::visitGArray(GArray const& array) {
  GNode const* const symbol = array.getSymbolGRep(m_sharedData->m_view);
  if (!symbol) return;
  FirstRayTrfScope scope(*m_sharedData);
  for (int i = 0; i < array.getNumCopies(); ++i) {
    if (!scope.applyTrf(i == 0 ? array.getTrf() : array.getStepTrf())) return;
    traverse(*symbol);
  }
}

void FirstRayIntersector::visitGInstance(GInstance const& instance) {
  FirstRayTrfScope scope(*m_sharedData);
  if (scope.applyTrf(instance.getTrf())) instance.traverseSubnodes(*this);
}

void FirstRayIntersector::visitGTavLink(GTavLink const& link) {
  FirstRayTrfScope scope(*m_sharedData);
  if (scope.applyTrf(link.getTrf())) link.traverseSubnodes(*this);
}

void FirstRayIntersector::visitGFilter(GFilter const& filter) {
  if (filter.isGoodView(m_sharedData->m_filterTestData)) filter.traverseSubnodes(*this);
}

void FirstRayIntersector::visitGRep(GRep const& rep) {
  if (rep.getObjectType() != RayWalk::PASSED_OBJECT_TYPE) rep.traverseSubnodes(*this);
}

void FirstRayIntersector::visitGeometry(Geometry const& geometry) {
  m_sharedData->m_tessEpsCntrl = &geometry.getTessEpsCntrl();
  geometry.traverseSubnodes(*this);
}

// --- Faces

void FirstRayIntersector::visitFace(Face const& face) {
  if (!face.isActive() || face.isFlagSet(GF_TRANSPARENT_SURFACE | GF_TRANSPARENT)) return;
  if (!m_sharedData->m_tessEpsCntrl) return;  // no body above
  if (m_sharedData->m_checkTransparency && isFaceTransparent(face)) return;
  m_sharedData->m_pOutline ? addToOutline(face) : intersect(face);
}

void FirstRayIntersector::addToOutline(Face const& face) const {
  Geometry edgesOfCopy(*m_sharedData->m_tessEpsCntrl);
  Owner<Face> copy;
  if (!m_sharedData->m_faceToGlobalTrf.isIdentity()) {
    copy.reset(face.standAloneCopy(&edgesOfCopy, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/true,
                                   /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/true,
                                   /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1));
    if (!copy || copy->transformIsolatedFace(m_sharedData->m_faceToGlobalTrf)) return;
  }
  Outline box;
  if ((copy ? *copy : face).computeBBox(*m_sharedData->m_tessEpsCntrl, &box)) return;
  m_sharedData->m_pOutline->addPoint(box.m_min);
  m_sharedData->m_pOutline->addPoint(box.m_max);
}

void FirstRayIntersector::intersect(Face const& face) const {
  FirstRayIntersectorSharedData& data = *m_sharedData;
  data.m_uvs.clear();
  data.m_params.clear();
  Err err = ERR_SUCCESS;
  if (intersectSurfWithCurve(face.getSurface(), data.m_ray.get(), /*bounded=*/false, /*normalized=*/false, &data.m_uvs,
                             &data.m_params, /*pnts=*/nullptr, &err) == CSR_FAILURE ||
      err)
    return;
  for (int i = 0; i < data.m_params.size(); ++i) {
    double const param = data.m_paramToGlobal.transformPoint(data.m_params[i]);
    if (!data.accepts(param)) continue;
    XYZ pnt, normal, tangent;
    face.evaluate(data.m_uvs[i], pnt, nullptr, nullptr, normal);
    data.m_ray->evaluate(/*normalized=*/false, data.m_params[i], nullptr, nullptr, nullptr, tangent);
    data.m_faceToGlobalTrf.transformPoint(pnt);
    if (data.isPointClippedOut(pnt)) continue;
    PntWithinState state;
    if (face.isPntWithinFace(data.m_uvs[i], data.m_tessEpsCntrl->getVertexEps(), &state) || state == PNT_OUTSIDE)
      continue;
    *data.m_pFace = &face;
    *data.m_pParam = param;
    if (data.m_pDot) *data.m_pDot = vecDot(normal, tangent);
    if (data.m_pTrf) *data.m_pTrf = data.m_faceToGlobalTrf;
  }
}

// --- Curves

void FirstRayIntersector::visitGCurve(GCurve const& curve) {
  if (m_sharedData->m_pOutline) {
    addToOutline(curve);
  } else if (m_sharedData->m_hasProjectionDir) {
    intersect(curve);
  }
}

void FirstRayIntersector::addToOutline(GCurve const& curve) const {
  Owner<GCurve> copy;
  if (!m_sharedData->m_faceToGlobalTrf.isIdentity()) {
    copy = curve.copy();
    if (!copy || copy->transform(m_sharedData->m_faceToGlobalTrf)) return;
  }
  GCurve const& global = copy ? *copy : curve;
  double range[2], lo[3], hi[3];
  global.getEndParams(range);
  if (global.computeSegmentBBox(range[0], range[1], lo, hi)) return;
  m_sharedData->m_pOutline->addPoint(lo);
  m_sharedData->m_pOutline->addPoint(hi);
}

void FirstRayIntersector::intersect(GCurve const& curve) const {
  FirstRayIntersectorSharedData& data = *m_sharedData;
  XYZ origin;
  data.m_ray->evaluate(/*normalized=*/false, 0, origin);
  Plane const plane(data.m_projectionDir, origin);
  CompareSetResult result;
  if (projectedCurvesIntersect(data.m_ray.get(), &curve, /*withinBounds1=*/false, /*withinBounds2=*/true, plane,
                               &result,
                               /*normalized1=*/false, /*normalized2=*/false, &data.m_params, /*params2=*/nullptr,
                               /*points=*/nullptr, data.m_tolerance))
    return;
  for (double const local : data.m_params) {
    double const param = data.m_paramToGlobal.transformPoint(local);
    if (!data.accepts(param)) continue;
    *data.m_pParam = param;
    *data.m_pFace = nullptr;
  }
}
