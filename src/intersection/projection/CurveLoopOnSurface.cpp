#include "intersection/projection/CurveLoopOnSurface.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/Fitting.h"
#include "curves/loops/CurveLoop.h"
#include "curves/projection/CurveProjection.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

// The path of a loop in the parameter plane, put together from the images of its curves.
class UVPath {
 public:
  UVPath(Surface const& surface, double vertexEps) : m_surface(surface), m_vertexEps(vertexEps) {}

  Err init() {
    for (int i : {0, 1}) {
      if (!m_surface.isParamCyclic(i, &m_periods[i])) m_periods[i] = 0;
    }
    Arr<UV> singularities;
    if (m_surface.findSingularities(/*found=*/nullptr, &singularities)) {
      return A_FAIL(ERR_FAILURE, 8, "Did not manange to find singularities");
    }
    for (UV const& uv : singularities) m_surface.evaluate(uv, m_poles.extend());
    return ERR_SUCCESS;
  }

  // The image continues the one before, in which it may have to move by whole periods.
  Err append(Arr<double[2]>&& uvs) {
    if (startsAtPole(uvs[0])) {
      return A_FAIL(ERR_FAILURE, 8, "An end of projected curve hit singularity point - cannot proceed");
    }
    if (m_path.empty()) {
      m_path.append(uvs[0]);
    } else if (Err const err = shiftToEnd(uvs)) {
      return err;
    }
    for (int i = 1; i < uvs.size(); ++i) m_path.append(uvs[i]);
    return ERR_SUCCESS;
  }

  Err finish(Arr<double[2]>& polyline, bool* closed) {
    double tol;
    if (Err const err = computeUVTol(m_path[0], tol)) return err;
    UV const gap = UV(m_path.back()) - UV(m_path.front());
    bool const isClosed = std::abs(gap.u) < tol && std::abs(gap.v) < tol;
    if (isClosed) m_path.remove(0);
    polyline.swap(m_path);
    if (closed) *closed = isClosed;
    return ERR_SUCCESS;
  }

 private:
  bool startsAtPole(double const* uv) const {
    if (m_poles.empty()) return false;
    XYZ start;
    m_surface.evaluate(uv, start);
    for (XYZ const& pole : m_poles) {
      if (vecDist(pole, start) < m_vertexEps) return true;
    }
    return false;
  }

  Err shiftToEnd(Arr<double[2]>& uvs) const {
    double tol;
    if (Err const err = computeUVTol(uvs[0], tol)) return err;
    for (int i : {1, 0}) {
      double const reference = m_path.back()[i], value = uvs[0][i];
      double const moved = m_periods[i] > 0 ? putInRange(value, reference, m_periods[i]) : value;
      if (std::abs(moved - reference) > tol) {
        return A_FAIL(ERR_FAILURE, 8, "Cannot make curve parametrization consistent");
      }
      if (moved == value) continue;
      for (double(&uv)[2] : uvs) uv[i] += moved - value;
    }
    return ERR_SUCCESS;
  }

  // How far apart parameters may be for one point in space.
  Err computeUVTol(double const* uv, double& tol) const {
    double form[2][2];
    if (computeFundamentalForms(&m_surface, uv, form, /*second=*/nullptr)) {
      return A_FAIL(ERR_FAILURE, 8, "Cannot compute fundamental forms");
    }
    double scale = 1;
    if (getMinMaxSurfScaleAtPoint(form, &scale, /*largest=*/nullptr) || scale < DOUBLE_EPS) {
      return A_FAIL(ERR_FAILURE, 8, "Cannot compute scale at point");
    }
    tol = m_vertexEps / scale + DOUBLE_EPS;
    return ERR_SUCCESS;
  }

  Surface const& m_surface;
  double const m_vertexEps;
  double m_periods[2];  // 0: not periodic
  Arr<XYZ> m_poles;
  Arr<double[2]> m_path;
};

// Projects square onto planes, and leaves other surfaces and directions to the surface.
class CurveProjector {
 public:
  CurveProjector(Surface const& surface, double const* dir, TessEpsCntrl const& tols)
      : m_surface(surface), m_dir(dir), m_tols(tols) {}

  Err init() {
    if (m_surface.surfaceType() != SURF_TYPE_PLANE) return ERR_SUCCESS;
    auto const* const plane = dynamic_cast<Plane const*>(&m_surface);
    if (!plane) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast()");
    if (!m_dir || vecIsNull(m_dir) || vecsAreParallel(m_dir, plane->getNorm())) m_plane = plane;
    return ERR_SUCCESS;
  }

  // uvs may be null.
  Owner<GCurve> project(GCurve const& curve, Arr<double[2]>* uvs) const {
    Owner<GCurve> projected;
    if (m_plane) {
      projected = projectCurveOnToPlane(&curve, *m_plane, /*arcsOnly=*/false);
      if (projected && uvs && getUVsOnPlane(*projected, *uvs)) projected.reset();
    } else if (m_surface.projectCurve(&curve, /*range=*/nullptr, m_dir, m_tols, uvs, /*params=*/nullptr,
                                      /*isArc=*/nullptr, &projected)) {
      projected.reset();
    }
    return projected;
  }

 private:
  Err getUVsOnPlane(GCurve const& projected, Arr<double[2]>& uvs) const {
    if (projected.curveType() != GCT_LINE) {
      return m_plane->projectCurve(&projected, /*range=*/nullptr, m_dir, m_tols, &uvs);
    }
    XYZ ends[2];
    projected.getEnds(ends[0], ends[1]);
    uvs.resize(2);
    for (int i : {0, 1}) {
      if (m_plane->projectPntToSurf(ends[i], uvs[i])) return A_FAIL(ERR_FAILURE, 8, "Completely unexpected");
    }
    return ERR_SUCCESS;
  }

  Surface const& m_surface;
  double const* const m_dir;
  TessEpsCntrl const& m_tols;
  Plane const* m_plane = nullptr;  // null: the surface projects
};

void setProjectedTag(GCurve& projected, GCurve const& source, int index, ProjectTagType tagType) {
  if (tagType == PTT_COPY) projected.setTag(source.getTag());
  if (tagType == PTT_NUMBER) projected.setTag(index + 1);
}

}

Err projectCurveLoopOntoSurface(Surface const* surface, CurveLoop const* loop, double const* dir,
                                TessEpsCntrl const& tols, Owner<CurveLoop>* projectedLoop, ProjectTagType tagType,
                                Arr<double[2]>* polyline, bool* closed) {
  if (!surface || !loop || (!projectedLoop && !polyline)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCurveLoopOntoSurface");
  }
  if (closed) *closed = false;
  if (projectedLoop) projectedLoop->reset(new CurveLoop(loop->isOpen()));
  if (loop->numCurves() == 0) {
    if (polyline) polyline->clear();
    return ERR_SUCCESS;
  }
  CurveProjector projector(*surface, dir, tols);
  if (Err const err = projector.init()) return err;
  UVPath path(*surface, tols.getVertexEps());
  if (polyline && path.init()) return ERR_FAILURE;

  Arr<double[2]> uvs;
  for (int i = 0; i < loop->numCurves(); ++i) {
    GCurve const* const curve = loop->getCurves()[i].get();
    if (!curve || !curve->isBound()) {
      return A_FAIL(ERR_FAILURE, 5, "Null or unbounded curve in projectCurveLoopOntoSurface()");
    }
    uvs.clear();
    Owner<GCurve> projected = projector.project(*curve, polyline ? &uvs : nullptr);
    if (!projected || (polyline && uvs.empty())) {
      if (projectedLoop) projectedLoop->reset();
      return ERR_FAILURE;
    }
    if (projectedLoop) {
      setProjectedTag(*projected, *curve, i, tagType);
      (*projectedLoop)->append(projected.release());
    }
    if (polyline && path.append(std::move(uvs))) return ERR_FAILURE;
  }
  if (projectedLoop && loop->isOpen()) (*projectedLoop)->updateOpenStatus(tols);
  return polyline ? path.finish(*polyline, closed) : ERR_SUCCESS;
}
