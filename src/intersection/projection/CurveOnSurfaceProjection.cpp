/*
 * Projects a curve onto a surface along a direction and builds a curve from the resulting points.
 * The curve is swept along the direction into a plane or a ruled surface, and the image is traced
 * as the intersection of that with the target. Both ends are projected first, because the trace
 * has to know its start, its starting direction and its goal. The traced parameters go to the
 * caller, on request with the matching curve parameters, an arc flag and the projected curve. A
 * separate function turns such points into a line, an arc or a Hermite spline, whichever fits
 * first.
 */
#include "intersection/projection/CurveOnSurfaceProjection.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "intersection/surfaceCurve/SweepFolds.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

namespace {

// Traces where a surface meets the surface that the lines of projection through a curve sweep.
class SweepProjector {
 public:
  // The object keeps references and the bare pointer to the direction, so all of these must
  // outlive it. The direction has to be of unit length. sweep() must succeed before trace(), which
  // uses the swept surface without a test.
  SweepProjector(Surface const& surface, GCurve const& curve, double const* range, double const* unitDir,
                 TessEpsCntrl const& tols)
      : m_surface(surface), m_curve(curve), m_range{range[0], range[1]}, m_dir(unitDir), m_tols(tols) {}

  Err sweep(double const* extensions) {
    // A line sweeps a plane, which has no ends along the direction; this is why a line needs no
    // extensions.
    if (m_curve.curveType() == GCT_LINE) {
      double dir[3], origin[3], normal[3];
      m_curve.evaluate(false, m_range[0], origin, nullptr, nullptr, dir);
      // The line would shrink to a point, and the cross product below would give no normal.
      if (vecsAreParallel(dir, m_dir))
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Line being projected is parallel to the projection direction.");
      vecCross(m_dir, dir, normal);
      m_swept.reset(new Plane(normal, origin));
      return ERR_SUCCESS;
    }
    if (!extensions || extensions[1] - DOUBLE_EPS <= extensions[0])
      return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                    "Invalid input for projectCrvToSurfInDirection: curveExtensionSignedDists was not provided.");
    Owner<GCurve> const piece = m_curve.copy();
    if (piece) {
      // The copy is cut to the range, so that only this piece is swept and tested for folds, while
      // the caller's curve stays as it is.
      piece->boundCurve(m_range);
      // The trace between the ends of an image that folds back on itself knows nothing of the folds.
      int numSamples = 0;
      // A failed sample count is treated like a fold: without samples the test can't be made.
      if (piece->getNumTessPnts(TessellationTols(m_tols), &numSamples) || foldsWhenSwept(*piece, m_dir, numSamples))
        return ERR_FAILURE;
      m_swept = createExtrudedRuledSurf(piece.get(), m_dir, extensions[0], extensions[1]);
    }
    return m_swept ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Failed to create ruled surface");
  }

  // On failure the outputs may be partly filled; the caller clears them.
  Err trace(Arr<EdgePnt>* pnts, bool* isArc, Owner<GCurve>* projected) const {
    EdgePnt ends[2];
    for (int end = 0; end < 2; ++end)
      if (projectEnd(end, &ends[end])) return ERR_FAILURE;
    double places[2][3];
    for (int end = 0; end < 2; ++end) m_surface.evaluate(ends[end][0], places[end]);
    // A closed image fails here too, as its ends coincide.
    if (vecDist(places[0], places[1]) <= m_tols.getVertexEps()) return ERR_FAILURE;  // a trace needs two ends
    double startDir[2][2], xyzDir[3];
    // The trace needs its starting direction in the parameters of both surfaces. It is found on
    // the target first, and its vector in space is then carried over to the swept surface.
    // unwind() comes last because it needs that direction to tell which way round the end lies.
    if (findDirOfProjectedCurve(&m_surface, ends[0][0], &m_curve, m_range[0], m_dir, &m_tols, true, startDir[0],
                                xyzDir) ||
        m_swept->projectVec(ends[0][1], xyzDir, startDir[1]) || unwind(ends[0][0], startDir[0], ends[1][0]))
      return ERR_FAILURE;
    // Asked for together with the curve, the points would be missing where that is a spline.
    if (intersectSurfacesBetweenPoints(&m_surface, m_swept.get(), ends[0], startDir, ends[1], m_tols, pnts, isArc) ||
        goesRoundBack(*pnts) ||
        (projected && intersectSurfacesBetweenPoints(&m_surface, m_swept.get(), ends[0], startDir, ends[1], m_tols,
                                                     /*pnts=*/nullptr, /*isArc=*/nullptr, projected)))
      return ERR_FAILURE;
    return ERR_SUCCESS;
  }

 private:
  // Fills both sides of the end: side 0 with the parameters on the target, side 1 with those of
  // the same point on the swept surface.
  Err projectEnd(int end, EdgePnt* result) const {
    double pnt[3], onSurface[3];
    m_curve.evaluate(false, m_range[end], pnt);
    GLine const line(false, pnt, m_dir);
    Arr<double[2]> uvs;
    // The line is taken as unbounded, so the surface may lie on either side of the curve. One or
    // two hits are accepted; with more there is no rule for choosing.
    if (intersectSurfWithCurve(&m_surface, &line, /*bounded=*/false, /*normalized=*/false, &uvs, nullptr, nullptr) !=
            CSR_POINTS ||
        uvs.size() < 1 || uvs.size() > 2)
      return A_FAIL(ERR_FAILURE, 5, "Unexpected intersection result in projectCrvToUvsInDirection.");
    result->set(0, uvs[uvs.size() == 1 ? 0 : chooseFoot(line, uvs)]);
    m_surface.evaluate((*result)[0], onSurface);
    return m_swept->projectPntToSurf(onSurface, (*result)[1]) ? ERR_FAILURE : ERR_SUCCESS;
  }

  // Of two places where the line through a point meets the surface: the one within the surface's envelope, then the
  // nearer one, then the one ahead.
  int chooseFoot(GLine const& line, Arr<double[2]> const& uvs) const {
    bool inside[2] = {true, true};
    // The places are positions along the line, measured from the curve's point: negative ones lie
    // behind it, against the direction.
    double places[2];
    for (int i = 0; i < 2; ++i) {
      double pnt[3];
      if (m_surface.isEnvelopeSet()) (void)m_surface.isPntWithinEnvelope(uvs[i], DOUBLE_EPS, &inside[i]);
      m_surface.evaluate(uvs[i], pnt);
      (void)line.projectPoint(pnt, nullptr, &places[i]);
    }
    if (inside[0] != inside[1]) return inside[0] ? 0 : 1;
    // With both feet inside, places of -3 and 5 give a gain of -2, and the nearer first one wins.
    double const gain = std::abs(places[0]) - std::abs(places[1]);
    if (inside[0] && std::abs(gain) >= DOUBLE_EPS) return gain > 0 ? 1 : 0;
    // Places of -2 and 2 are equally near; the second lies ahead and is chosen. In a tie where
    // this doesn't single out the second, the first is kept.
    return places[1] > -DOUBLE_EPS && places[0] <= -DOUBLE_EPS ? 1 : 0;
  }

  // Adds whole periods to the end's parameters, so that they lie ahead of the start.
  Err unwind(double const* start, double const* startDir, double* end) const {
    // On a cyclic surface the same point has many parameters, and the trace would run the wrong
    // way round if the end seemed to lie behind the start. With a period of 6.28, a start at 6 and
    // an end at 0.5 under a rising parameter, the change is -5.5, so the end moves to 6.78.
    for (int i = 0; i < 2; ++i) {
      double period = 0, change = end[i] - start[i];
      if (!m_surface.isParamCyclic(i, &period) || almostEqual(change, 0)) continue;
      // Without a movement at the start there is no telling which way round the end should be
      // reached.
      if (std::abs(startDir[i]) <= DOUBLE_EPS)
        return A_FAIL(ERR_FAILURE, 5, "Singular case in projectCrvToSurfInDirection.");
      double const ahead = startDir[i] > 0 ? 1 : -1;
      if (change * ahead < 0) end[i] += ahead * period;
      // One period at most is added. If the end is still behind after that, the parameters were
      // further apart than one turn.
      if ((end[i] - start[i]) * ahead < 0) return A_FAIL(ERR_FAILURE, 5, "Adjustment of end parameter failed.");
    }
    return ERR_SUCCESS;
  }

  // Where a line of projection only touches a cylinder, the trace can leave the curve's image and go on behind it. On other
  // surfaces an image may show both sides, as it follows their folds.
  bool goesRoundBack(Arr<EdgePnt> const& pnts) const {
    if (m_surface.surfaceType() != SURF_TYPE_CYLSURF) return false;
    // Both start at 0, so a trace that stays on one side leaves the other limit at 0 and passes.
    // Values from -0.2 to 0.4 mean that the normal turned from one side of the direction to the
    // other, and the trace is refused. The margin spares a trace that just reaches the outline.
    double least = 0, greatest = 0;
    for (EdgePnt const& pnt : pnts) {
      XYZ normal;
      m_surface.evaluate(pnt[0], nullptr, nullptr, nullptr, normal);
      double const along = vecDot(normal, m_dir);
      least = std::min(least, along);
      greatest = std::max(greatest, along);
    }
    return least < -TENTH_DEGREE && greatest > TENTH_DEGREE;
  }

  Surface const& m_surface;
  GCurve const& m_curve;
  double m_range[2];
  double const* m_dir;
  TessEpsCntrl const& m_tols;
  Owner<Surface> m_swept;
};

}

Err projectCrvToSurfInDirection(Surface const* surface, GCurve const* curve, double const* bounds,
                                double const* projDir, double const* curveExtensionSignedDists, TessEpsCntrl const* tol,
                                Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) {
  // Used at the start and after each later failure, so that a caller never finds half a result.
  auto const clear = [&] { clearProjection(uvs, params, isArc, projected); };
  clear();
  if (!surface || !curve || !projDir || !tol || (bounds && bounds[1] < bounds[0]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCrvToSurfInDirection.");
  double dir[3], range[2];
  if (vecUnit(projDir, dir))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for projectCrvToSurfInDirection - projDir is zero.");
  if (bounds)
    std::copy(bounds, bounds + 2, range);
  else if (curve->getGeomParamRange(range))
    return A_FAIL(ERR_FAILURE, 5, "Could not get parameter range");

  SweepProjector projector(*surface, *curve, range, dir, *tol);
  // Nothing has been written since the first clearing, so a plain return is enough here.
  if (Err const err = projector.sweep(curveExtensionSignedDists)) return err;
  Arr<EdgePnt> traced;
  if (projector.trace(&traced, isArc, projected)) {
    clear();
    return ERR_FAILURE;
  }
  for (EdgePnt const& pnt : traced) {
    if (uvs) uvs->append(pnt[0]);
    if (!params) continue;
    // The way back to the curve's parameter: the traced point is moved along the direction onto
    // the curve. One failure discards the whole result, since uvs and params have to match entry
    // by entry.
    double onSurface[3], param = 0;
    surface->evaluate(pnt[0], onSurface);
    if (curve->projectPointAlongDir(onSurface, dir, &param)) {
      clear();
      return ERR_FAILURE;
    }
    params->append(param);
  }
  if (params && params->size() > 1) {  // the trace was led from end to end
    // The values found by projection carry rounding errors; the exact ends of the range replace
    // them.
    params->front() = range[0];
    params->back() = range[1];
  }
  return ERR_SUCCESS;
}

namespace {

// The three points of an arc tell where it lies; all others must follow each other on it.
Owner<GArc> fitArc(Arr<double[3]> const& pnts, double tol) {
  int const count = pnts.size();
  // With five points, 0, 4 and 2 define the arc, and the loop tests 1 to 3.
  Owner<GArc> arc(create3PntArc(pnts[0], pnts[count - 1], pnts[count / 2]));
  if (!arc) return nullptr;
  double reached = arc->getEndParam(0);
  for (int i = 1; i + 1 < count; ++i) {
    double t = 0, dist = 0;
    // Being near the circle isn't enough: the parameters may not decrease either, or points that
    // run back and forth on an arc would pass for one.
    if (arc->projectPoint(pnts[i], nullptr, &t, /*normalized=*/false, &dist) || dist > tol || t < reached)
      return nullptr;
    reached = t;
  }
  return reached <= arc->getEndParam(1) ? std::move(arc) : nullptr;
}

// A missing tangent agrees with everything, and so does a chord without length.
bool isStraight(double const* chord, double const* const* tangents) {
  // Each tangent is compared with the chord, then the two with each other, which still matters
  // when the chord has no length.
  for (int end = 0; end < 2; ++end)
    if (tangents[end] && !vecIsNull(chord) && !vecsAreParallel(tangents[end], chord)) return false;
  return !tangents[0] || !tangents[1] || vecsAreParallel(tangents[0], tangents[1]);
}

}

Err constructProjectedCurveFromTessellation(GCurve const* curve, double const* bounds, Surface const* surface,
                                            double const* projDir, Arr<double[2]> const& uvs, Arr<double[3]>* xyzs,
                                            TessEpsCntrl const* tol, Owner<GCurve>* result) {
  // The result is emptied before any test, so it is null after each failure.
  if (result) result->reset();
  if (!curve || !surface || !tol || !result || (!bounds && !curve->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for constructProjectedCurveFromTessellation.");
  if (bounds && bounds[0] > bounds[1]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input curve bounds are inverted.");
  int const count = uvs.size();
  if (count < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Too few points.");
  if (xyzs && xyzs->size() != count) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input array sizes.");
  Arr<double[3]> evaluated;
  // Given points are used as they are and must match uvs one to one; otherwise they are evaluated
  // into a local array, which has to live as long as pnts refers to it.
  if (!xyzs) {
    for (auto const& uv : uvs) surface->evaluate(uv, evaluated.extend());
    xyzs = &evaluated;
  }
  Arr<double[3]> const& pnts = *xyzs;

  double dirs[2][3];
  double const* tangents[2] = {nullptr, nullptr};
  // End 0 takes the first uv, end 1 the last: with five points, indices 0 and 4. A direction that
  // can't be found is no failure; its tangent stays null and puts no condition on the line or the
  // spline.
  for (int end = 0; end < 2; ++end) {
    double const param = bounds ? bounds[end] : curve->getEndParam(end);
    if (!findDirOfProjectedCurve(surface, uvs[end * (count - 1)], curve, param, projDir, tol, false, nullptr,
                                 dirs[end]))
      tangents[end] = dirs[end];
  }
  double chord[3];
  vecSub(pnts[1], pnts[0], chord);
  // Only two points can make a line, and only if the end tangents agree with it. Two points of a
  // bent image go on to the fits below.
  if (count == 2 && isStraight(chord, tangents)) {
    result->reset(new GLine(pnts[0], pnts[1]));
    return ERR_SUCCESS;
  }
  // The fit is held to a tenth of the vertex tolerance, so an image that is only roughly circular
  // becomes a spline.
  if (Owner<GArc> arc = fitArc(pnts, 0.1 * tol->getVertexEps())) {
    *result = std::move(arc);
    return ERR_SUCCESS;
  }
  Owner<GHermiteSpline> spline(new GHermiteSpline(pnts, tangents[0], tangents[1], false));
  double range[2];
  // The constructor can't return an error, so the spline is asked whether it was built before its
  // range is used to bound it.
  if (!spline->isConstructed() || spline->getGeomParamRange(range)) return ERR_FAILURE;
  spline->boundCurve(range);
  *result = std::move(spline);
  return ERR_SUCCESS;
}
