/*
 * Presents a graphics curve as a line. evaluate, splitAt and makePieceNode take parameters
 * relative to the curve, from 0 to 1, whereas the cache holds the curve's own parameters, one for
 * each tessellated point. fillParameterCache therefore has to run before getPoint. Counting and
 * caching use the same default tolerance, so that their numbers of points agree. The curve is held
 * by a bare pointer, and release() settles whether it is deleted.
 */
#include "VHLR/quadtree/lines/GCurveVHLR.h"

#include "VHLR/quadtree/lines/ReleaseNode.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/SplitAtRelativeParam.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

GCurveVHLR::GCurveVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace, GCurve* curve, GGroup* parent)
    : LineVHLR(instance, index, ownerFace), m_curve(curve), m_parent(parent) {
  A_REQUIRE(curve);
}

GCurveVHLR::GCurveVHLR(GCurveVHLR const& o, GCurve* curve) : LineVHLR(o), m_curve(curve), m_parent(o.m_parent) {}

GCurveVHLR::~GCurveVHLR() = default;

GRep* GCurveVHLR::getParentGRep() const { return asRepresentation(m_parent); }

void GCurveVHLR::setNodes(GNode* node, GNode* parent) {
  // The static casts below check nothing themselves, so the class of each node has to be tested
  // first.
  A_REQUIRE(node && node->isKindOf(GCurve::s_GetARunTimeClass()));
  A_REQUIRE(!parent || parent->isKindOf(GGroup::s_GetARunTimeClass()));
  m_curve = static_cast<GCurve*>(node);
  m_parent = static_cast<GGroup*>(parent);
}

void GCurveVHLR::release() {
  // A curve without ENGINE_MADE belongs to others and is just let go. After this call the curve
  // pointer is null, so the line can't be evaluated any more.
  if (hasFlag(ENGINE_MADE)) deleteFromGroup(m_curve, m_parent);
  m_curve = nullptr;
  m_parent = nullptr;
}

void GCurveVHLR::evaluate(double t, double pnt[3]) const {
  if (m_curve->isBound()) {
    m_curve->evaluate(/*normalized=*/true, t, pnt);
    return;
  }
  double range[2];
  // An unbounded curve has no relative parameter, so t is spread over its geometric range: from 2
  // to 6, t = 0.25 gives 3. Without a range the result is the origin, with a warning.
  if (m_curve->getGeomParamRange(range)) {
    A_WARN(8, "Invalid unbounded GCurve in VHLR.");
    std::fill_n(pnt, 3, 0.0);
    return;
  }
  m_curve->evaluate(/*normalized=*/false, (1 - t) * range[0] + t * range[1], pnt);
}

int GCurveVHLR::getPointCount() const {
  int count = 0;
  // A line, or a curve whose points can't be counted, has just its two ends.
  if (m_curve->curveType() == GCT_LINE || m_curve->getNumTessPnts(TessellationTols(getDefaultTessTol()), &count))
    return 2;
  return count;
}

void GCurveVHLR::fillParameterCache(Arr<double>& cache) const {
  cache.clear();
  Err const err = tessellateCurve(m_curve, TessellationTols(getDefaultTessTol()), &cache, /*pnts=*/nullptr);
  if (!err && cache.size() >= 2) return;
  A_WARN(8, "Invalid results of tessellateCurve in VHLR.");
  // After a failed tessellation the ends of the range stand in, or zeros if there is no range. The
  // cache thus has at least two entries in either case.
  double ends[2] = {0, 0};
  (void)m_curve->getGeomParamRange(ends);  // an open curve has none
  cache.resize(2);
  std::copy_n(ends, 2, cache.data());
}

void GCurveVHLR::getPoint(int i, double pnt[3], Arr<double> const& cache) const {
  // The cache must have been filled for this curve, and i must be within it.
  m_curve->evaluate(/*normalized=*/false, cache[i], pnt);
}

void GCurveVHLR::getOwnPoints(Arr<double[3]>& pnts) const {
  tessellateCurveToPoints(*m_curve, pnts);
  A_REQUIRE(pnts.size() == getPointCount());
}

Owner<LineVHLR> GCurveVHLR::clone() const { return Owner<LineVHLR>(new GCurveVHLR(*this, m_curve)); }

Err GCurveVHLR::splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) {
  reversed = false;
  GCurve* parts[2];
  // On failure neither output line is set. Otherwise both parts stay with the same parent as the
  // old curve.
  if (Err const err = splitGCurveAtRelativeParam(m_curve, t, m_parent, &parts[0], &parts[1])) return err;
  first = Owner<LineVHLR>(new GCurveVHLR(*this, parts[0]));
  second = Owner<LineVHLR>(new GCurveVHLR(*this, parts[1]));
  return ERR_SUCCESS;
}

Owner<GNode> GCurveVHLR::makePieceNode(double t0, double t1) const {
  if (!m_curve->isBound()) return {};
  // The copy is bounded in place of the curve itself, which other lines may still use. rawParam
  // turns the relative ends into the curve's own parameters.
  Owner<GCurve> piece = m_curve->copy();
  piece->boundCurve(m_curve->rawParam(t0), m_curve->rawParam(t1));
  piece->setTag(-1);
  return piece;
}
