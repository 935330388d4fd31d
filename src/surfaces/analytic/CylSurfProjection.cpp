// The projection of curves onto the cylinder, along its normal or a given direction.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"
#include "curves/ArcConstruction.h"
#include "curves/CurveCast.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/analytic/CylSurf.h"

static char const A_SOURCE[] = "CylSurf";

namespace {

// Along which parameters of the lines of projection the cylinder can be met from a curve.
Err findExtension(CylSurf const& cyl, GCurve const& curve, double const* range, double const* dir, double* extension) {
  double lo[3], hi[3], centre[3], across[3], along[3], unitDir[3], fromAxis[3];
  if (curve.computeSegmentBBox(range[0], range[1], lo, hi))
    return A_FAIL(ERR_FAILURE, 5, "Could not compute segment bounding box");
  vecLinCom(0.5, lo, 0.5, hi, centre);
  double const diagonal = vecDist(lo, hi);
  vecDecompose(dir, cyl.getAxis(), along, across);
  if (vecUnit(across)) return A_FAIL(ERR_FAILURE, 5, "Axis and projDir are parallel");
  if (vecUnit(dir, unitDir)) return A_FAIL(ERR_FAILURE, 5, "projDir is zero");
  vecSub(centre, cyl.getCenter(), fromAxis);
  double const offset = vecDot(across, fromAxis), speed = vecDot(across, unitDir);
  if (!(speed > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "projDir is parallel to axis");
  double const reach = cyl.getRadius() + diagonal / 2 + 1;
  extension[0] = (-reach - offset) / speed;
  extension[1] = (reach - offset) / speed;
  return ERR_SUCCESS;
}

Err projectCrvToUvsInDirection(CylSurf const& cyl, GCurve const& curve, double const* range, double const* dir,
                               TessEpsCntrl const& tols, Arr<double[2]>* uvs, Arr<double>* params, bool* isArc,
                               Owner<GCurve>* projected) {
  if (vecIsNull(dir))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for projectCrvToUvsInDirection (for CylSurf).");
  if (vecsAreParallel(dir, cyl.getAxis()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Cannot project a curve onto a cylinder along a cylinder's axis. ");
  double extension[2] = {0, 0};
  if (curve.curveType() != GCT_LINE && findExtension(cyl, curve, range, dir, extension)) return ERR_FAILURE;
  return projectCrvToSurfInDirection(&cyl, &curve, range, dir, extension, &tols, uvs, params, isArc, projected)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

// The projection along the normal. Curves along the axis become rulings, those across it circles.
class NormalProjection {
 public:
  NormalProjection(CylSurf const& cyl, GCurve const& curve, double const* range, TessEpsCntrl const& tols)
      : m_cyl(cyl), m_curve(curve), m_tols(tols), m_range{range[0], range[1]} {}

  Err classify() {
    AffineSpan span;
    if (Err const err = m_curve.findAffineSpan(&span)) return err;
    XYZ const axis = m_cyl.getAxis();
    if (span.dimension() > 0) {
      m_isParallel = m_isPerpendicular = true;
      for (int i = 0; i < span.dimension(); ++i) {
        m_isParallel = m_isParallel && vecsAreParallel(span[i], axis);
        m_isPerpendicular = m_isPerpendicular && vecsAreOrthogonal(span[i], axis);
      }
    } else {
      A_WARN(5, "Degenerate curve; investigate its origin.");
      if (m_curve.isKindOf(GLine::s_GetARunTimeClass())) {
        double const* dir = static_cast<GLine const&>(m_curve).getVec();
        m_isParallel = vecsAreParallel(dir, axis);
        m_isPerpendicular = vecsAreOrthogonal(dir, axis);
      } else if (GArc const* arc = curveCast<GArc>(&m_curve)) {
        double normal[3];
        arc->getVecs(nullptr, nullptr, normal, nullptr);
        m_isPerpendicular = vecsAreParallel(normal, axis);
      }
    }
    return m_isParallel && m_isPerpendicular ? A_FAIL(ERR_FAILURE, 8, "Inconsistency in CylSurf::projectCurve.")
                                             : ERR_SUCCESS;
  }
  bool isPerpendicular() const { return m_isPerpendicular; }
  bool hasExactCurve() const { return m_isParallel || m_isPerpendicular; }
  // A ruling from a curve that bends, or any circle, may run over itself.
  bool mayFold() const { return m_isPerpendicular || (m_isParallel && m_curve.curveType() != GCT_LINE); }

  // Leaves out empty when there is no exact curve after all.
  Err makeExactCurve(Owner<GCurve>* out) const {
    double ends[2][3];
    for (int i = 0; i < 2; ++i)
      if (Err const err = projectAt(m_range[i], ends[i])) return err;
    if (m_isParallel) {
      out->reset(new GLine(ends[0], ends[1]));
      return ERR_SUCCESS;
    }
    if (GArc const* arc = getCoaxialArc()) {
      Owner<GArc> circle = arc->copy();
      circle->setRadius(m_cyl.getRadius());
      circle->boundCurve(m_range);
      *out = std::move(circle);
      return ERR_SUCCESS;
    }
    if (vecDist(ends[0], ends[1]) < m_tols.getVertexEps()) return ERR_SUCCESS;  // all round: three points don't tell
    double middle[3];
    if (Err const err = projectAt((m_range[0] + m_range[1]) / 2, middle)) return err;
    out->reset(create3PntArc(ends[0], ends[1], middle));
    return *out ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Cannot create an arc.");
  }

  // Samples the curve, finer where its projection turns faster than the curve itself.
  Err sample(Arr<double[2]>* uvs, Arr<double>* params) const {
    if (tessellateCurve(&m_curve, TessellationTols(m_tols), params, nullptr, m_range)) return ERR_FAILURE;
    for (int refinements = 0;; ++refinements) {
      if (Err const err = projectSamples(*params, uvs)) return err;
      int const interior = refinements < 2 ? countMissingSamples(*params, *uvs) : 0;
      if (interior == 0) return ERR_SUCCESS;
      subdivide(interior, params);
    }
  }

  // Whether the coordinate that follows the projection turns back.
  bool folds(Arr<double[2]> const& uvs) const {
    int const moving = m_isParallel ? 1 : 0;
    auto const getSignOfStep = [&](int i) { return signOf(uvs[i][moving] - uvs[i - 1][moving], DOUBLE_EPS); };
    for (int i = 2; i < uvs.size(); ++i)
      if (getSignOfStep(i) * getSignOfStep(i - 1) < 0) return true;
    return false;
  }

 private:
  GArc const* getCoaxialArc() const {
    GArc const* arc = curveCast<GArc>(&m_curve);
    if (!arc) return nullptr;
    double normal[3], centre[3];
    arc->getVecs(nullptr, nullptr, normal, centre);
    vecSub(centre, m_cyl.getCenter(), centre);
    bool const coaxial =
        vecsAreParallel(normal, m_cyl.getAxis()) && (vecIsNull(centre) || vecsAreParallel(centre, normal));
    return coaxial ? arc : nullptr;
  }

  Err projectAt(double param, double* onSurface) const {
    double pnt[3], uv[2];
    m_curve.evaluate(false, param, pnt);
    if (Err const err = m_cyl.projectPntToSurf(pnt, uv)) return err;
    m_cyl.evaluate(uv, onSurface);
    return ERR_SUCCESS;
  }

  Err projectSamples(Arr<double> const& params, Arr<double[2]>* uvs) const {
    uvs->clear();
    for (double const param : params) {
      double pnt[3], uv[2];
      m_curve.evaluate(false, param, pnt);
      if (Err const err = m_cyl.projectPntToSurf(pnt, uv)) return err;
      if (!uvs->empty()) uv[0] = putInRange(uv[0], uvs->back()[0], TWO_PI);
      uvs->append(uv);
    }
    return ERR_SUCCESS;
  }

  // How many more samples each interval needs, as many as the circle over the same angle would have.
  int countMissingSamples(Arr<double> const& params, Arr<double[2]> const& uvs) const {
    int lowest = 0, highest = 0;
    for (int i = 1; i < uvs.size(); ++i) {
      if (uvs[i][0] < uvs[lowest][0]) lowest = i;
      if (uvs[i][0] > uvs[highest][0]) highest = i;
    }
    double const angle = uvs[highest][0] - uvs[lowest][0];
    double const share = std::abs(params[highest] - params[lowest]) / (m_range[1] - m_range[0]);
    if (angle < TENTH_DEGREE || !(share > DOUBLE_EPS)) return 0;
    GArc circle;
    m_cyl.getBaseCircle(&circle, false);
    circle.boundCurve(uvs[lowest][0], uvs[highest][0]);
    int onCircle = 0;
    if (circle.getNumTessPnts(TessellationTols(m_tols), &onCircle)) return 0;
    constexpr double MAX_COUNT = 300;
    double const needed = std::min(onCircle / share + 1, MAX_COUNT);
    return needed > params.size() + 1 ? static_cast<int>(std::ceil(needed / params.size())) : 0;
  }

  static void subdivide(int interior, Arr<double>* params) {
    Arr<double> finer;
    for (int i = 0; i + 1 < params->size(); ++i)
      for (int j = 0; j <= interior; ++j)
        finer.append((*params)[i] + ((*params)[i + 1] - (*params)[i]) * j / (interior + 1));
    finer.append(params->back());
    params->swap(finer);
  }

  CylSurf const& m_cyl;
  GCurve const& m_curve;
  TessEpsCntrl const& m_tols;
  double m_range[2];
  bool m_isParallel = false, m_isPerpendicular = false;
};

}

Err CylSurf::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                          Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!findStretchToProject(curve, range, ends) || (!uvs && (!projected || params || isArc)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::projectCurve.");
  if (ends[1] < ends[0]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inverted curve bounds");
  if (dir) {
    if (!projectCrvToUvsInDirection(*this, *curve, ends, dir, tols, uvs, params, isArc, projected)) return ERR_SUCCESS;
    return projectCurveInGeneral(*this, curve, ends, dir, tols, uvs, params, isArc, projected);
  }

  NormalProjection projection(*this, *curve, ends, tols);
  if (isArc || projected) {
    if (Err const err = projection.classify()) return err;
    if (isArc) *isArc = projection.isPerpendicular();
  }
  Owner<GCurve> exact;
  if (projected && projection.hasExactCurve())
    if (Err const err = projection.makeExactCurve(&exact)) return err;
  bool const checksFold = projected && projection.mayFold();

  Arr<double[2]> samples;
  if (uvs || checksFold || (projected && !exact)) {
    Arr<double> sampleParams;
    if (Err const err = projection.sample(&samples, &sampleParams)) return err;
    if (checksFold && projection.folds(samples)) return A_FAIL(ERR_FAILURE, 5, "Projected curve overlaps itself.");
    if (uvs) *uvs = samples;
    if (params) *params = sampleParams;
  }
  if (!projected) return ERR_SUCCESS;
  if (!exact && constructProjectedCurveFromTessellation(curve, ends, this, nullptr, samples, nullptr, &tols, &exact))
    return ERR_FAILURE;
  *projected = std::move(exact);
  return ERR_SUCCESS;
}
