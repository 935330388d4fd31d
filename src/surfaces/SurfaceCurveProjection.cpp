// The projection of any curve onto any surface: samples refined until a cubic through them stays within the tolerance,
// then handed out at equal distances in space.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSampling.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/CurveProjectionCall.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "Surface";

namespace {

constexpr int MAX_SAMPLES = 10000;
constexpr double STRAIGHT_COSINE = 0.9999984769129011;  // a tenth of a degree
constexpr double SPLIT_COSINE = 0.7;
constexpr double LINE_HALF_LENGTH = 10000;  // of the projection line when nothing tells how far the surface is

Err warnInvalidPoint() { return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectGCurvePntToUV."); }

// The intersection nearest to the middle of the line, which is the point being projected. One inside the surface's
// envelope comes before all others.
int chooseIntersection(Surface const& surface, Arr<double[2]> const& uvs, Arr<double> const& params) {
  int best = -1;
  bool bestInside = false;
  for (int i = 0; i < params.size(); ++i) {
    bool inside = true;
    (void)surface.isPntWithinEnvelope(uvs[i], DOUBLE_EPS, &inside);
    double const gain = best < 0 ? 0 : std::abs(params[best] - 0.5) - std::abs(params[i] - 0.5);
    if (best < 0 || (inside && !bestInside) || (inside == bestInside && gain > DOUBLE_EPS)) {
      best = i;
      bestInside = inside;
    }
  }
  return best;
}

double getLineHalfLength(Surface const& surface, double const* pnt, double const* guessUV, double const* guessParam) {
  if (!guessParam) return LINE_HALF_LENGTH;
  double const half = 2 * std::abs(*guessParam);
  if (half >= 1 || !guessUV) return std::max(half, 1.0);
  double onSurface[3];
  surface.evaluate(guessUV, onSurface);
  return std::max(1.0, 2 * vecDist(onSurface, pnt));
}

// Where the line through pnt along dir meets the surface.
Err projectAlongDir(Surface const& surface, double const* pnt, double const* dir, double const* guessUV,
                    double const* guessParam, double* uv, double* lineParam) {
  GLine line(false, pnt, dir);
  double const half = getLineHalfLength(surface, pnt, guessUV, guessParam);
  line.boundCurve(-half, half);
  auto const refineFrom = [&](double const* startUV, double startParam) {
    double foundUV[2] = {startUV[0], startUV[1]}, found = startParam;
    if (refineSurfCurveIntersection(&surface, &line, foundUV, &found)) return false;
    std::copy(foundUV, foundUV + 2, uv);
    *lineParam = found;
    return true;
  };
  if (guessUV && refineFrom(guessUV, guessParam ? *guessParam : line.rawParam(0.5))) return ERR_SUCCESS;

  Arr<double[2]> uvs;
  Arr<double> params;
  Err err = ERR_SUCCESS;
  CompareSetResult const result =
      intersectSurfWithCurve(&surface, &line, /*bounded=*/true, /*normalized=*/true, &uvs, &params, nullptr, &err);
  if (!err && result != CSR_DISJOINT && result != CSR_WHOLE_A && !params.empty()) {
    int const best = chooseIntersection(surface, uvs, params);
    std::copy(uvs[best], uvs[best] + 2, uv);
    *lineParam = line.rawParam(params[best]);
    return ERR_SUCCESS;
  }
  double nearestUV[2];
  if ((err || result == CSR_FAILURE) && !surface.projectPntToSurf(pnt, nearestUV) && refineFrom(nearestUV, 0))
    return ERR_SUCCESS;
  return ERR_FAILURE;
}

// True when the guessed projection shows that the point lies on the surface already.
Err findPointOnSurface(Surface const& surface, double const* pnt, double const* guessUV, double* uv, bool* onSurface) {
  *onSurface = false;
  double nearestUV[2], dist = 0;
  if (surface.projectPntToSurfwGuess(pnt, nearestUV, &dist, guessUV) || dist >= TessEpsCntrl().getVertexEps())
    return ERR_SUCCESS;
  double corners[2][2];
  if (getEnvelopeForMeaningfulUVEvaluation(&surface, corners)) return ERR_FAILURE;
  if (!Envelope(corners).pntInside(nearestUV, DOUBLE_EPS)) return ERR_SUCCESS;
  std::copy(nearestUV, nearestUV + 2, uv);
  *onSurface = true;
  return ERR_SUCCESS;
}

// By more than the tolerance. Where nothing tells the surface's extent, no point lies beside it.
bool isBesideExtent(Surface const& surface, double const* uv) {
  double corners[2][2], places[2][3];
  if (getEnvelopeForMeaningfulUVEvaluation(&surface, corners)) return false;
  UV const nearest(std::clamp(uv[0], corners[0][0], corners[1][0]), std::clamp(uv[1], corners[0][1], corners[1][1]));
  surface.evaluate(uv, places[0]);
  surface.evaluate(nearest, places[1]);
  return vecDist(places[0], places[1]) > TessEpsCntrl().getVertexEps();
}

// Newton's method may leave the surface at its border or run into a pole, though another point is nearer. From the pole it
// finds no way, or the wrong one.
Err projectFromGuess(Surface const& surface, double const* pnt, double const* guessUV, double* uv) {
  double const tol = TessEpsCntrl().getVertexEps();
  double dist = UNSET_DOUBLE;
  Err err = ERR_FAILURE;
  if (!surface.isSingularPoint(guessUV)) {
    err = surface.projectPntToSurfwGuess(pnt, uv, &dist, guessUV);
    if (!err && (dist <= tol || !isBesideExtent(surface, uv) || isBesideExtent(surface, guessUV))) return ERR_SUCCESS;
    if (err && err != ERR_SINGULAR)
      A_WARN(5, "projectPntToSurfwGuess failed in projectGCurvePntToUV ; trying projectPntToSurf.");
  }
  double foot[2], footDist = 0;
  Err const wholeErr = surface.projectPntToSurf(pnt, foot, &footDist);
  // Beside the surface a curve goes on from its last foot, even if another part of the surface is nearer.
  double const farthest = err ? dist - DOUBLE_EPS : tol;
  auto const isFound = [](Err result) { return !result || result == ERR_SINGULAR; };
  if (isFound(err) && (!isFound(wholeErr) || footDist >= farthest)) return err;
  std::copy_n(foot, 2, uv);
  moveUVBeside(surface, guessUV, uv);
  return wholeErr;
}

// Not every kind of surface reports its poles when it projects a point onto them.
bool endsAtSingularPoint(Surface const& surface, double const* uv, GCurve const& curve, double t) {
  int end = -1;
  curve.isParamWithin(t, &end);
  return end >= 0 && surface.isSingularPoint(uv);
}

}

Err Surface::projectGCurvePntToUV(GCurve const* curve, double t, double const* dir, double const* guessUV,
                                  double const* guessLineParam, double* uv, double* lineParam,
                                  double* projectedDir) const {
  if (lineParam) *lineParam = UNSET_DOUBLE;
  if (projectedDir) vecZero(projectedDir);
  if (!curve || !uv || (dir && vecIsNull(dir))) return warnInvalidPoint();
  double pnt[3];
  curve->evaluate(false, t, pnt);
  auto const writeDir = [&] {
    if (!projectedDir) return ERR_SUCCESS;
    TessEpsCntrl const tols;
    return findDirOfProjectedCurve(this, uv, curve, t, dir, &tols, false, nullptr, projectedDir) ? ERR_FAILURE
                                                                                                 : ERR_SUCCESS;
  };

  UV const guess = guessUV ? UV(guessUV) : UV();  // may be the output's own array
  if (!dir) {
    Err err = guessUV ? projectFromGuess(*this, pnt, guess, uv) : projectPntToSurf(pnt, uv);
    double adjusted[2];
    if ((err == ERR_SINGULAR || (!err && endsAtSingularPoint(*this, uv, *curve, t))) &&
        !projectCrvDerivToSurfAtCrvPnt(this, uv, curve, t, adjusted)) {
      std::copy_n(adjusted, 2, uv);
      if (guessUV) moveUVBeside(*this, guess, uv);
      err = ERR_SUCCESS;
    }
    return err ? err : writeDir();
  }

  double param = 0;
  bool onSurface = false;
  if (guessUV && findPointOnSurface(*this, pnt, guessUV, uv, &onSurface)) return ERR_FAILURE;
  if (!onSurface && projectAlongDir(*this, pnt, dir, guessUV, guessLineParam, uv, &param)) return ERR_FAILURE;
  if (lineParam) *lineParam = param;
  if (endsAtSingularPoint(*this, uv, *curve, t)) {
    UV const found(uv);
    (void)adjustParallelProjectionAtSingularPnt(*this, *curve, t, dir, guessUV ? guess : found, uv);
  }
  return writeDir();
}

namespace {

struct Sample {
  double param = 0;                   // raw, on the curve
  double arrival = 0, departure = 0;  // where the projection stands still for a while: between these; else both param
  double uv[2] = {0, 0};
  double lineParam = UNSET_DOUBLE;
  double pnt[3] = {0, 0, 0};
  double deriv[3] = {0, 0, 0};  // of the projected curve, by the curve's parameter
};

// Counts stay doubles until they are clamped.
Err findInitialCount(Surface const& surface, GCurve const& curve, double const* range, TessEpsCntrl const& tols,
                     int* count) {
  SurfaceType const type = surface.surfaceType();
  int n = 6;
  if (curve.curveType() == GCT_LINE) {
    double const step = type == SURF_TYPE_RULEDSURF || type == SURF_TYPE_HERMITESURF ? 5 : 10;
    n = static_cast<int>(std::clamp(std::trunc(curve.approxLength(range) / step), 8.0, 100.0));
  } else {
    if (curve.getNumTessPnts(TessellationTols(tols), &n, range)) n = 6;
    n = std::max(n, 4);
    if (n > MAX_SAMPLES) n = MAX_SAMPLES / 2;
  }
  constexpr double SHORT = 0.16666666666666666;
  if (type == SURF_TYPE_SURFREV && curve.approxLength() < SHORT && 2 * n < MAX_SAMPLES) n *= 2;
  *count = n;
  return ERR_SUCCESS;
}

// How far the cubic through two samples, with the derivatives there, can leave its chord.
double boundDeviation(Sample const& a, Sample const& b) {
  double const span = b.param - a.param;
  double atStart[3], atEnd[3];
  for (int i = 0; i < 3; ++i) {
    double const chord = b.pnt[i] - a.pnt[i], m0 = a.deriv[i] * span, m1 = b.deriv[i] * span;
    atStart[i] = 6 * chord - 4 * m0 - 2 * m1;
    atEnd[i] = -6 * chord + 2 * m0 + 4 * m1;
  }
  return std::max(vecLength(atStart), vecLength(atEnd)) / 8;
}

bool isCircular(Arr<Sample> const& samples, double vertexEps) {
  int const count = samples.size();
  if (count <= 2) return false;
  // The ends of a full circle meet: then a point a quarter round stands for the last one.
  int const last = vecDist(samples.front().pnt, samples.back().pnt) > vertexEps ? count - 1 : count / 4;
  double toLast[3], toMiddle[3], normal[3];
  vecSub(samples[last].pnt, samples[0].pnt, toLast);
  vecSub(samples[count / 2].pnt, samples[0].pnt, toMiddle);
  if (vecCrossUnit(toLast, toMiddle, normal)) return false;
  XYZ const x = getOrientedOrthoVecFrom(normal);
  double y[3];
  vecCross(normal, x, y);

  double const tol = 0.1 * vertexEps;
  Arr<double[2]> inPlane(count);
  for (int i = 0; i < count; ++i) {
    double fromFirst[3];
    vecSub(samples[i].pnt, samples[0].pnt, fromFirst);
    if (std::abs(vecDot(fromFirst, normal)) > tol) return false;
    inPlane[i][0] = vecDot(fromFirst, x);
    inPlane[i][1] = vecDot(fromFirst, y);
  }
  double centre[2], radius = 0, deviation = 0;
  return !fitCircleToPoints2d(inPlane, centre, &radius, &deviation) && deviation <= tol;
}

}

// Projects samples of one curve; a friend of the surface for the projection of single points.
class CurveOntoSurfaceProjector {
 public:
  CurveOntoSurfaceProjector(Surface const& surface, GCurve const& curve, double const* range, double const* dir,
                            TessEpsCntrl const& tols)
      : m_surface(surface), m_curve(curve), m_dir(dir), m_tols(tols), m_range{range[0], range[1]} {}

  Err run() {
    Arr<Sample> initial;
    if (findInitialCount(m_surface, m_curve, m_range, m_tols, &m_initialCount) || sampleEvenly(&initial) ||
        refine(initial))
      return ERR_FAILURE;
    return resample();
  }

  Arr<Sample> const& getSamples() const { return m_samples; }
  Arr<Sample> const& getOutput() const { return m_output; }
  bool isStraight() const { return m_straight; }

 private:
  Err project(double param, Sample const* neighbour, Sample* out) const {
    out->param = out->arrival = out->departure = param;
    bool const hasLineParam = neighbour && neighbour->lineParam < UNSET_DOUBLE / 2;
    if (m_surface.projectGCurvePntToUV(&m_curve, param, m_dir, neighbour ? neighbour->uv : nullptr,
                                       hasLineParam ? &neighbour->lineParam : nullptr, out->uv, &out->lineParam,
                                       out->deriv))
      return ERR_FAILURE;
    if (neighbour) moveUVBeside(m_surface, neighbour->uv, out->uv);
    m_surface.evaluate(out->uv, out->pnt);
    return ERR_SUCCESS;
  }

  // From the middle outwards, so that each sample has a neighbour to start from.
  Err sampleEvenly(Arr<Sample>* samples) const {
    int const n = m_initialCount, middle = n / 2;
    samples->resize(n);
    auto const paramAt = [&](int i) {
      return i == n - 1 ? m_range[1] : m_range[0] + (m_range[1] - m_range[0]) * i / (n - 1);
    };
    if (project(paramAt(middle), nullptr, &(*samples)[middle])) return ERR_FAILURE;
    for (int i = middle - 1; i >= 0; --i)
      if (project(paramAt(i), &(*samples)[i + 1], &(*samples)[i])) return ERR_FAILURE;
    for (int i = middle + 1; i < n; ++i)
      if (project(paramAt(i), &(*samples)[i - 1], &(*samples)[i])) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  // Walks the intervals in order and halves those in which the projection may leave its polyline.
  Err refine(Arr<Sample> const& initial) {
    Arr<Sample> ahead;  // the next sample last
    for (int i = initial.size() - 1; i > 0; --i) ahead.append(initial[i]);
    Sample from = initial[0];
    m_samples.append(from);
    XYZ reference;
    while (!ahead.empty()) {
      Sample const to = ahead.back();
      XYZ chord = XYZ(to.pnt) - XYZ(from.pnt);
      double const length = chord.length();
      if (chord.unit()) {
        standStill(to, ahead.size() == 1);
      } else {
        double const cosine = m_samples.size() > 1 ? vecDot(reference, chord) : 1;
        m_straight = m_straight && cosine >= STRAIGHT_COSINE;
        // No halving removes a corner: it ends where the chord is too short to matter.
        bool const isFine =
            length < m_tols.getVertexEps() || (cosine > SPLIT_COSINE && boundDeviation(from, to) < m_tols.getTessTol());
        if (!isFine) {
          Sample middle;
          if (halve(from, to, &middle)) return ERR_FAILURE;
          ahead.append(middle);
          if (m_samples.size() + ahead.size() > MAX_SAMPLES) return warnExcessive();
          continue;
        }
        reference = chord;
        m_samples.append(to);
      }
      from = to;
      ahead.resize(ahead.size() - 1);
    }
    if (m_samples.size() < 2) return ERR_FAILURE;
    m_straight = m_straight && isStraightThroughout();
    return ERR_SUCCESS;
  }

  // One sample stands for the whole stay. At the range's end it gets the end's parameter.
  void standStill(Sample const& to, bool isLast) {
    Sample& sample = m_samples.back();
    sample.departure = to.param;
    if (isLast && m_samples.size() > 1) sample.param = to.param;
  }

  Err halve(Sample const& from, Sample const& to, Sample* middle) const {
    if (!(to.param - from.param > DOUBLE_EPS * (m_range[1] - m_range[0]))) {
      A_WARN(5, "Invalid inputs.");  // the projection jumps
      return ERR_FAILURE;
    }
    return project((from.param + to.param) / 2, &to, middle);
  }

  static Err warnExcessive() {
    return A_FAIL(ERR_FAILURE, 5, "Excessive number of projection points claimed in Surface::projectCurve");
  }

  bool isStraightThroughout() const {
    Sample const& first = m_samples.front();
    double chord[3];
    vecSub(m_samples.back().pnt, first.pnt, chord);
    for (int i = 0; i < m_samples.size(); ++i) {
      Sample const& sample = m_samples[i];
      if (!vecsAreParallel(sample.deriv, first.deriv) || !vecsAreParallel(chord, sample.deriv)) return false;
      double fromFirst[3];
      vecSub(sample.pnt, first.pnt, fromFirst);
      if (i > 0 && i + 1 < m_samples.size() && !vecsAreParallel(chord, fromFirst)) return false;
    }
    return true;
  }

  // An edge of two points runs straight in the parameters. Where parameter lines draw together, a straight line doesn't.
  bool isStraightInParameters() const {
    Sample const &first = m_samples.front(), &last = m_samples.back();
    XYZ along = XYZ(last.pnt) - XYZ(first.pnt);
    if (along.unit()) return true;
    double const step = 1.0 / (m_samples.size() - 1);
    for (int i = 1; i + 1 < m_samples.size(); ++i) {
      UV uv;
      XYZ pnt;
      vecLinCom2d(1 - i * step, first.uv, i * step, last.uv, uv);
      m_surface.evaluate(uv, pnt);
      if (linePntDist(pnt, first.pnt, along) > m_tols.getTessTol()) return false;
    }
    return true;
  }

  Err findOutputCount(double length, int* count) const {
    *count = 2;
    if (m_straight && isStraightInParameters()) return ERR_SUCCESS;
    Arr<double[3]> polyline(m_samples.size());
    for (int i = 0; i < m_samples.size(); ++i) vecScale(m_samples[i].pnt, 1, polyline[i]);
    double step = UNSET_DOUBLE;
    if (determineSamplingStepForPolyline(polyline, m_tols.getTessTol(), &step)) return ERR_FAILURE;
    double const wanted = std::max(std::trunc(length / step + 1), static_cast<double>(m_initialCount));
    if (!(wanted <= MAX_SAMPLES)) return warnExcessive();
    *count = static_cast<int>(wanted);
    return ERR_SUCCESS;
  }

  // A sample that lies near the place wanted stands in for it.
  Err resample() {
    double length = 0;
    for (int i = 1; i < m_samples.size(); ++i) length += vecDist(m_samples[i - 1].pnt, m_samples[i].pnt);
    int count = 0;
    if (findOutputCount(length, &count)) return ERR_FAILURE;

    double const step = length / (count - 1);
    constexpr double REUSE = 0.1;
    m_output.append(m_samples.front());
    double walked = 0;
    int next = 1;
    for (int k = 1; k + 1 < count; ++k) {
      double segment = vecDist(m_samples[next - 1].pnt, m_samples[next].pnt);
      while (next + 1 < m_samples.size() && walked + segment < k * step) {
        walked += segment;
        ++next;
        segment = vecDist(m_samples[next - 1].pnt, m_samples[next].pnt);
      }
      Sample const &from = m_samples[next - 1], &to = m_samples[next];
      double const beyond = std::clamp((walked + segment - k * step) / segment, 0.0, 1.0);
      if (beyond < REUSE * step / segment && beyond < 0.5) {
        m_output.append(to);
      } else if (1 - beyond < REUSE * step / segment && beyond > 0.5) {
        m_output.append(from);
      } else {
        Sample sample;
        if (project(to.arrival + beyond * (from.departure - to.arrival), &to, &sample)) return ERR_FAILURE;
        m_output.append(sample);
      }
    }
    m_output.append(m_samples.back());
    return ERR_SUCCESS;
  }

  Surface const& m_surface;
  GCurve const& m_curve;
  double const* m_dir;
  TessEpsCntrl const& m_tols;
  double m_range[2];
  int m_initialCount = 0;
  bool m_straight = true;
  Arr<Sample> m_samples;  // refined, no two in one place
  Arr<Sample> m_output;   // at equal distances
};

Err Surface::projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                          Arr<double[2]>* uvs, Arr<double>* params, bool* isArc, Owner<GCurve>* projected) const {
  clearProjection(uvs, params, isArc, projected);
  double ends[2];
  if (!findStretchToProject(curve, range, ends) || ends[1] < ends[0])
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::projectCurve.");

  CurveOntoSurfaceProjector projector(*this, *curve, ends, dir, tols);
  if (projector.run()) return ERR_FAILURE;
  Arr<Sample> const& output = projector.getOutput();
  Arr<double[2]> outputUVs;
  Arr<double[3]> pnts;
  for (Sample const& sample : output) {
    outputUVs.append(sample.uv);
    pnts.append(sample.pnt);
    if (params) params->append(sample.param);
  }
  if (uvs) *uvs = outputUVs;
  if (isArc) *isArc = !projector.isStraight() && isCircular(projector.getSamples(), tols.getVertexEps());
  if (projector.isStraight()) {  // a line, however many points an edge along it needs
    outputUVs.removeRange(1, outputUVs.size() - 2);
    pnts.removeRange(1, pnts.size() - 2);
  }
  if (projected && constructProjectedCurveFromTessellation(curve, ends, this, dir, outputUVs, &pnts, &tols, projected))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}
