/*
 * Walks a node tree along an unbounded ray and keeps the face hit with the greatest parameter, or
 * stops at the first hit when no results object is set. Traversal drops nodes whose box the ray
 * misses or leaves too early, then sends the node to its visit method through the action map.
 * Methods for placed nodes move the ray into local coordinates, visitGeometry supplies the
 * tolerances, and visitFace tests the hits and passes them to record. All visitors of one walk
 * share the root's data, where a recorded result raises minParam and so prunes what follows.
 */
#include "gnodeutil/visitors/RayIntersector.h"

#include "basalt/Vectors.h"
#include "gnodeutil/visitors/RayWalk.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GRep.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// Marks of faces that are hit from behind too; the one without a name is set by hosts alone.
static constexpr uint32_t HIT_FROM_BEHIND = GF_TWO_SIDED | 0x400000 | GF_TWO_SIDED_IN_GRAPHICS;

struct RayIntersectorSharedData : RayWalk {
  RayIntersectorOptions const* m_options;
  RayIntersectorResults* m_results = nullptr;
  // Nothing here sets it back, so without results an intersector excludes every node once it has
  // had a hit.
  bool m_hit = false;
  bool m_reflectUnderlay = false;
  GPick m_gPick;  // kept while there are results
  int m_linkNesting = 0;

  // The cast holds because the root makes a GLine and RayTrfScope only swaps in copies of it.
  GLine const& getLine() const { return static_cast<GLine const&>(*m_ray); }
};

void RayIntersectorResults::reset(double param) {
  // Results handed from one walk to the next keep a hit that beats the new minimum. With m_param
  // 5, a minimum of 3 changes nothing, while 7 clears the hit and starts from 7.
  if (!(param > m_param)) return;
  *this = RayIntersectorResults();
  m_param = param;
}

static void initRayIntersectorActionMap(GVisitorActionMap& map) {
  map.set<&RayIntersector::visitGArray>(GNT_ARRAY);
  map.set<&RayIntersector::visitGeometry>(GNT_BREP);
  map.set<&RayIntersector::visitFace>(GNT_FACE);
  map.set<&RayIntersector::visitGFilter>(GNT_FILTER);
  map.set<&RayIntersector::visitGInstance>(GNT_INSTANCE);
  map.set<&RayIntersector::visitGRep>(GNT_REP);
  map.set<&RayIntersector::visitGTavLink>(GNT_TAVLINK);
}
GVisitorActionMap const RayIntersector::_m_actionMap(initRayIntersectorActionMap);

RayIntersector::RayIntersector(XYZ const& pnt1, XYZ const& pnt2, GFilterTestData const& filterTestData,
                               Arr<double[3]> const* clipPlanes, DrawFilter const* drawFilter, DBView const* view,
                               RayIntersectorOptions const& options)
    : m_sharedData(new RayIntersectorSharedData) {
  m_sharedData->m_ray.reset(new GLine(/*bounded=*/false, pnt1, pnt2 - pnt1));
  m_sharedData->m_filterTestData = filterTestData;
  // The clip planes, the filter, the view and the options are kept as pointers, so they must
  // outlive the walk.
  m_sharedData->m_clipPlanes = clipPlanes;
  m_sharedData->m_drawFilter = drawFilter;
  m_sharedData->m_view = view;
  m_sharedData->m_options = &options;
}

RayIntersector::RayIntersector(RayIntersector const& parent, GNode const& node)
    : GVisitor(parent, node), m_sharedData(parent.m_sharedData), m_isOnPick(m_sharedData->m_results) {
  // The flag, not the present results pointer, decides on the pop in the destructor, so pushes and
  // pops stay paired even if the results are changed in between.
  if (m_isOnPick) m_sharedData->m_gPick.pushGNode(&node);
}

RayIntersector::~RayIntersector() {
  if (m_isOnPick) m_sharedData->m_gPick.popGNode();
  // Only the root has no node, and it alone frees the data that its children point to.
  if (!m_pNode) delete m_sharedData;
}

void RayIntersector::visitChildNode(RayIntersector const& parent, GNode const& node) {
  // The temporary child lives until run returns, so the node stays on the pick path while
  // everything below it is visited.
  _m_actionMap.run(RayIntersector(parent, node), node);
}

void RayIntersector::traverse(GNode const& node) const {
  if (!isExcluded(node)) visitChildNode(*this, node);
}

void RayIntersector::directTraverse(GNode const& node) const {
  // Runs on this visitor instead of a child, so the node is not added to the pick path.
  if (!isExcluded(node)) _m_actionMap.run(*this, node);
}

bool RayIntersector::isExcluded(GNode const& node) const {
  if ((hit() && !m_sharedData->m_results) || m_sharedData->isNodeExcluded(node, getDBView())) return true;
  Outline box;
  // A node without any box cannot be ruled out and has to be walked.
  if (!node.getBoundingBoxDirectly(&box) && !GInfo::getBoundingBox(node, &box)) return false;
  double param;
  // If the ray leaves the box before the best hit so far, nothing inside can lie further on. With
  // minParam 10, a box left at 8 is skipped and one left at 12 is walked.
  return !intersectBox(box, &param) || minParam() - DOUBLE_EPS > param;
}

bool RayIntersector::intersectBox(Outline const& box, double* param) const {
  GLine const& line = m_sharedData->getLine();
  // Box and ray are both in local coordinates; the parameter is converted afterwards so that
  // callers can compare it with minParam.
  if (!lineIntersectBox(line.getOrigin(), line.getVec(), /*tol=*/0, box.m_min, box.m_max, param)) return false;
  *param = m_sharedData->m_paramToGlobal.transformPoint(*param);
  return true;
}

// --- Settings and results

DBView const* RayIntersector::getDBView() const { return m_sharedData->m_view; }
GFilterTestData& RayIntersector::getGFilterTestData() const { return m_sharedData->m_filterTestData; }
bool RayIntersector::hit() const { return m_sharedData->m_hit; }
double RayIntersector::minParam() const { return results() ? results()->m_param : options().minParam(); }
RayIntersectorOptions const& RayIntersector::options() const { return *m_sharedData->m_options; }
RayIntersectorResults* RayIntersector::results() const { return m_sharedData->m_results; }
void RayIntersector::results(RayIntersectorResults* results) { m_sharedData->m_results = results; }
int RayIntersector::getGTavLinkNesting() const { return m_sharedData->m_linkNesting; }

void RayIntersector::outputResults(RayIntersectorResults* results) {
  m_sharedData->m_results = results;
  if (results) results->reset(options().minParam());
}

void RayIntersector::skipTransparentFaces(StyleSettings const* settings) {
  if (settings) m_sharedData->m_transparency.setStyleSettings(settings);
  // Without tables the check stays off, and isIgnored does not ask for the transparency of each
  // face.
  m_sharedData->m_checkTransparency = m_sharedData->m_transparency.hasTables();
}

void RayIntersector::setOvrMaterialId(ElementId id) { m_sharedData->m_transparency.m_ovrMaterialId = id; }
bool RayIntersector::isFaceTransparent(Face const& face) const {
  return m_sharedData->m_transparency.isTransparent(face);
}
bool RayIntersector::isPointClippedOut(XYZ const& pnt) const { return m_sharedData->isPointClippedOut(pnt); }

void RayIntersector::setReflectUnderlay(bool reflect) {
  // The ray is turned only when the value changes, so setting the same value twice does not turn
  // it back.
  if (std::exchange(m_sharedData->m_reflectUnderlay, reflect) != reflect) m_sharedData->m_ray->flip();
}

// --- Nodes with something below them

void RayIntersector::visitGArray(GArray const& array) {
  GNode const* const symbol = array.getSymbolGRep(m_sharedData->m_view);
  if (!symbol) return;
  RayTrfScope scope(*m_sharedData);
  for (int i = 0; i < array.getNumCopies(); ++i) {
    // One scope serves all copies, so the placements add up: copy 2 lies at the array's transform
    // followed by two steps. If one step fails the rest are given up, since each place builds on
    // the one before.
    if (!scope.applyTrf(i == 0 ? array.getTrf() : array.getStepTrf())) return;
    traverse(*symbol);
  }
}

void RayIntersector::visitGInstance(GInstance const& instance) {
  RayTrfScope scope(*m_sharedData);
  if (scope.applyTrf(instance.getTrf())) instance.traverseSubnodes(*this);
}

void RayIntersector::visitGTavLink(GTavLink const& link) {
  RayTrfScope scope(*m_sharedData);
  if (!scope.applyTrf(link.getTrf())) return;
  RefPtr<InstInfoBase> const& info = link.getInstanceInfo();
  // The link's view applies only below the link, and is null when there is no instance info. Both
  // setters put the old values back at the end of the method.
  TemporaryValueSetter<DBView const*> const view(m_sharedData->m_view, info ? info->getDBView(0) : nullptr);
  TemporaryValueSetter<int> const nesting(m_sharedData->m_linkNesting, m_sharedData->m_linkNesting + 1);
  traverseGTavLink(link);
}

void RayIntersector::traverseGTavLink(GTavLink const& link) { link.traverseSubnodes(*this); }

void RayIntersector::visitGFilter(GFilter const& filter) {
  if (filter.isGoodView(m_sharedData->m_filterTestData)) filter.traverseSubnodes(*this);
}

void RayIntersector::visitGRep(GRep const& rep) {
  if (rep.getObjectType() == RayWalk::PASSED_OBJECT_TYPE) return;
  Outline box;
  double param;
  if (rep.getBBox(&box) && (!intersectBox(box, &param) || minParam() > param)) return;
  rep.traverseSubnodes(*this);
}

void RayIntersector::visitGeometry(Geometry const& geometry) {
  // Faces need these tolerances; isIgnored drops a face that is reached before any body has set
  // them.
  m_sharedData->m_tessEpsCntrl = &geometry.getTessEpsCntrl();
  geometry.traverseSubnodes(*this);
}

// --- Faces

bool RayIntersector::isIgnored(Face const& face) const {
  if (!face.isActive() || !face.getFirstGLoop() || !m_sharedData->m_tessEpsCntrl ||
      face.isFlagSet(GF_TRANSPARENT_SURFACE))
    return true;
  return (face.isFlagSet(GF_TRANSPARENT) && !options().ignoreUseTransparentFlagHack()) ||
         (face.getTag() == -1 && options().ignoreTaglessFaces()) ||
         (m_sharedData->m_checkTransparency && isFaceTransparent(face));
}

void RayIntersector::visitFace(Face const& face) {
  if (isIgnored(face)) return;
  RayIntersectorSharedData& data = *m_sharedData;
  XYZ const dir = data.getLine().getVec();
  if (face.isParallelToVec(dir)) return;
  bool nonUnique = false;
  // Containment is not checked here, so points outside the face's loops come back too and are
  // weeded out by isPntWithinFace below.
  if (!intersectFaceWithLine(&face, &data.getLine(), &data.m_uvs, *data.m_tessEpsCntrl, /*checkContainment=*/false,
                             /*bndEdges=*/nullptr, /*bndParams=*/nullptr, &data.m_params, &nonUnique))
    return;
  // The walk over the regions uses the same lists.
  Arr<double[2]> uvs;
  Arr<double> params;
  uvs.swap(data.m_uvs);
  params.swap(data.m_params);
  // Regions go first. A region hit recorded at 4 raises minParam to 4, so the face's own hit at
  // the same place fails the test below and the region stays in the results.
  if (options().checkFaceRegions()) face.traverseSubnodes(*this);

  for (int i = 0; i < params.size(); ++i) {
    double const param = data.m_paramToGlobal.transformPoint(params[i]);
    // Written as a negation so that a NaN parameter is dropped as well.
    if (!(param >= minParam() + DOUBLE_EPS)) continue;
    XYZ pnt, normal;
    face.evaluate(uvs[i], pnt, nullptr, nullptr, normal);
    // Normal and direction are both local here. A ray along (0, 0, 1) meeting a normal of (0, 0,
    // -1) gives -1 and is entering, so the hit is dropped unless the face is marked; a grazing hit
    // near 0 stays.
    if (vecDot(normal, dir) < -DOUBLE_EPS && !face.isFlagSet(HIT_FROM_BEHIND)) continue;
    // The clip planes and the recorded point are global, so this must come after the local
    // evaluation and before the clip test.
    data.m_faceToGlobalTrf.transformPoint(pnt);
    if (isPointClippedOut(pnt)) continue;
    PntWithinState state;
    // A nonzero answer drops the point before state is read. Points on the boundary count, as only
    // PNT_OUTSIDE is refused.
    if (face.isPntWithinFace(uvs[i], data.m_tessEpsCntrl->getVertexEps(), &state) || state == PNT_OUTSIDE) continue;
    record(face, nonUnique ? nullptr : uvs[i], pnt, param);
  }
  uvs.swap(data.m_uvs);  // keeps the storage for the next face
  params.swap(data.m_params);
}

void RayIntersector::record(Face const& face, double const* uv, XYZ const& pnt, double param) {
  RayIntersectorSharedData& data = *m_sharedData;
  data.m_hit = true;
  // Without results the flag is all that is kept, and isExcluded uses it to end the walk.
  if (!data.m_results) return;
  RayIntersectorResults& results = *data.m_results;
  results.m_face = &face;
  // This is the new minParam, so even a later hit on the same face must lie at least DOUBLE_EPS
  // further on to replace this one.
  results.m_param = param;
  results.m_faceToGlobalTrf = data.m_faceToGlobalTrf;
  results.m_underlayReflected = data.m_reflectUnderlay;
  results.m_gPick.assign(data.m_gPick, false);
  results.m_gPick.m_globalPoint = pnt;
  results.m_gPick.m_param = param;
  // Null uv means that the place on the face is not unique; readers must then look at m_hasUV
  // before they use m_uv.
  results.m_gPick.m_hasUV = uv;
  if (uv) std::copy_n(uv, 2, results.m_gPick.m_uv);
}
