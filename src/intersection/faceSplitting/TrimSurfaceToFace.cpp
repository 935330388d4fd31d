#include "intersection/faceSplitting/TrimSurfaceToFace.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SurfaceDiscontinuities";

// A ruled surface has u = 0 and 1 at the ends of its profiles: when these move, u changes all over the face. The v of a
// revolved surface is the raw parameter of its profile and stays.

namespace {

// Maps u0 to 0 and u1 to 1.
class UStretch {
 public:
  UStretch(double u0, double u1) : m_u0(u0), m_length(u1 - u0) {}

  void apply(double& u) const { u = (u - m_u0) / m_length; }
  Envelope apply(Envelope const& env) const {
    double corners[2][2];
    (void)env.getCorners(corners);  // it is set
    for (int end : {0, 1}) apply(corners[end][0]);
    return Envelope(corners);
  }

 private:
  double m_u0, m_length;
};

// The face owns its surface, and lends it for reading only.
Surface* getSurfaceForWrite(Face* face) {
  face->notifyWatcherBeforeChange();
  return const_cast<Surface*>(face->getOwnSurface());
}

Err stretchAllLoopsInUTo01(Face* pFace, double u0, double u1) {
  if (almostEqual(u0, 0) && almostEqual(u1, 1)) return ERR_SUCCESS;
  if (u1 - u0 < DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for stretchAllLoopsInUTo01.");
  Envelope env;
  if (pFace->getOwnSurface()->getEnvelope(&env)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "stretchAllLoopsInUTo01: face has an unset envelope.");
  }
  UStretch const stretch(u0, u1);
  getSurfaceForWrite(pFace)->setEnvelope(stretch.apply(env));
  for (EdgeLoop* loop = pFace->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "stretchAllLoopsInUTo01: null edge.");
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      edge->notifyWatcherBeforeChange();
      int const side = edge->getSide(pFace);
      for (int i = 0; i < edge->numPnts(); ++i) stretch.apply(edge->getPnt(i)[side][0]);
    }
    if (loop->isEnvelopeSet()) loop->setEnvelope(stretch.apply(*loop->getEnvelope()));
  }
  return ERR_SUCCESS;
}

}

// Closed profiles

static bool isClosed(GCurve const& curve) {
  XYZ ends[2];
  curve.getEnds(ends[0], ends[1]);
  return almostEqual(ends[0], ends[1]);
}

Err trimClosedCurveSurface(Face* pFace) {
  if (!pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for trimClosedCurveSurface.");
  Surface const* const surface = pFace->getOwnSurface();
  if (!surface) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for trimClosedCurveSurface - face has no surface.");
  }
  Arr<GCurve const*> profiles;
  bool isRuled = false;
  switch (surface->surfaceType()) {
    case SURF_TYPE_PLANE:
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
    case SURF_TYPE_HERMITESURF:
    case SURF_TYPE_TEMPIMPORTNURBSSURF:
      return ERR_SUCCESS;
    case SURF_TYPE_OFFSETSURF:
      return A_FAIL(ERR_FAILURE, 8,
                    "trimClosedCurveSurface cannot handle an OffsetSurf and should not be passed such a surface.");
    case SURF_TYPE_SURFREV:
      profiles.append(static_cast<SurfRev const*>(surface)->getProfile());
      break;
    case SURF_TYPE_RULEDSURF:
      isRuled = true;
      for (int i : {0, 1}) profiles.append(static_cast<RuledSurf const*>(surface)->getProfileCurve(i));
      break;
    default:
      return A_FAIL(ERR_FAILURE, 8, "Unknown surface type - trimClosedCurveSurface needs to be updated.");
  }
  bool hasClosedProfile = false;
  for (GCurve const* profile : profiles) hasClosedProfile |= profile && isClosed(*profile);
  if (!hasClosedProfile) return ERR_SUCCESS;

  double corners[2][2];
  if (surface->getEnvelopeCorners(corners)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for trimClosedCurveSurface - the face's surface has an unset envelope.");
  }
  Surface* const changed = getSurfaceForWrite(pFace);
  for (GCurve const* profile : profiles) {
    if (!profile) continue;
    double const lo = isRuled ? profile->rawParam(corners[0][0]) : corners[0][1];
    double const hi = isRuled ? profile->rawParam(corners[1][0]) : corners[1][1];
    const_cast<GCurve*>(profile)->boundCurve(lo, hi);
  }
  if (!isRuled) return ERR_SUCCESS;
  (void)changed->transform(Trf());  // stays in place, and forgets what it found out about the longer profiles
  return stretchAllLoopsInUTo01(pFace, corners[0][0], corners[1][0]);
}

// Pieces of a divided face

namespace {

// What a piece covers in one direction, and at which ends it was cut off.
struct PieceRange {
  double ends[2];
  bool isCut[2] = {false, false};

  bool hasCut() const { return isCut[0] || isCut[1]; }
};

int findNearest(Arr<double> const& values, double value) {
  int nearest = 0;
  for (int i = 1; i < values.size(); ++i) {
    if (std::abs(values[i] - value) < std::abs(values[nearest] - value)) nearest = i;
  }
  return nearest;
}

// The ends that were cut off move to the exact value of the cut.
PieceRange getPieceRange(double lo, double hi, double wholeLo, Arr<double> const& cuts, double wholeHi) {
  Arr<double> stops;
  stops.append(wholeLo);
  stops.appendAll(cuts);
  stops.append(wholeHi);
  PieceRange range{{lo, hi}};
  int const first = findNearest(stops, lo), last = findNearest(stops, hi);
  if (first >= last) return range;
  range.isCut[0] = first > 0;
  range.isCut[1] = last < stops.size() - 1;
  if (range.isCut[0]) range.ends[0] = stops[first];
  if (range.isCut[1]) range.ends[1] = stops[last];
  return range;
}

GNurbSpline const* asNurbSpline(GCurve const* curve) {
  return curve && curve->curveType() == GCT_NURBS ? static_cast<GNurbSpline const*>(curve) : nullptr;
}

// What is left of a spline between the cuts, given in its raw parameters. A cut that can't be made is left out; empty: none
// could be made.
Owner<GCurve> cutSpline(GNurbSpline const& spline, PieceRange const& range, int* numCuts) {
  Owner<GCurve> rest;
  *numCuts = 0;
  if (range.isCut[0] && !spline.split(range.ends[0], /*before=*/nullptr, &rest)) ++*numCuts;
  GNurbSpline const* const current = rest ? asNurbSpline(rest.get()) : &spline;
  if (range.isCut[1] && !current->split(range.ends[1], &rest, /*after=*/nullptr)) ++*numCuts;
  return rest;
}

// Empty: it can't be cut at all the ends where the piece was.
Owner<GCurve> cutRuledProfile(GCurve const& profile, PieceRange const& u) {
  if (GNurbSpline const* const spline = asNurbSpline(&profile)) {
    PieceRange raw = u;
    for (double& end : raw.ends) end = profile.rawParam(end);
    int numCuts;
    Owner<GCurve> rest = cutSpline(*spline, raw, &numCuts);
    return numCuts == u.isCut[0] + u.isCut[1] ? std::move(rest) : nullptr;
  }
  double range[2];
  if (profile.getGeomParamRange(range)) return nullptr;
  double const start = range[0], length = range[1] - range[0];
  for (int end : {0, 1}) {
    if (u.isCut[end]) range[end] = start + u.ends[end] * length;
  }
  Owner<GCurve> rest = profile.copy();
  rest->boundCurve(range);
  return rest;
}

Err trimRuledPiece(Geometry* geom, Face* face, RuledSurf const& surface, PieceRange const& u) {
  Owner<GCurve> curves[2];
  XYZ pnts[2];
  for (int i : {0, 1}) {
    if (surface.getProfilePoint(i, pnts[i]) == ERR_SUCCESS) continue;
    curves[i] = cutRuledProfile(*surface.getProfileCurve(i), u);
    if (!curves[i]) return ERR_SUCCESS;
  }
  Owner<Surface> trimmed(new RuledSurf(curves[0].get(), pnts[0], curves[1].get(), pnts[1]));
  trimmed->setOrientFlag(surface.getOrientFlag());

  auto* const newFace = new Face(/*hist=*/nullptr, trimmed.release(), geom, face->isNormalFlipped());
  newFace->setTag(face->getTag());
  if (Err const err = face->remapAllLoops(newFace, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true)) return err;
  newFace->updateEnvelope(/*updateLoops=*/false);
  Err const err = stretchAllLoopsInUTo01(newFace, u.isCut[0] ? u.ends[0] : 0, u.isCut[1] ? u.ends[1] : 1);
  geom->removeFace(face, /*makeInactive=*/true);  // else the tag would lose its key
  return err;
}

Err trimRevolvedPiece(Face* face, SurfRev const& surface, PieceRange const& v) {
  if (!surface.getProfile()) return ERR_SUCCESS;
  Owner<GCurve> profile = surface.getProfileCurveInWorldCoordinates();
  if (GNurbSpline const* const spline = asNurbSpline(profile.get())) {
    int numCuts;
    profile = cutSpline(*spline, v, &numCuts);
    if (!profile) return ERR_SUCCESS;
  }
  double x[3], y[3], z[3], centre[3];
  surface.getVecs(x, y, z, centre);
  Owner<Surface> trimmed(new SurfRev(x, y, z, centre, profile.get()));
  trimmed->setOrientFlag(surface.getOrientFlag());
  // Refused where the new surface holds its part of the spline as another kind of curve. The old one serves on then.
  return face->replaceSurface(&trimmed, /*updateEnvelopes=*/true);
}

}

Err trimSurfaceToEnvelope(Geometry* pGeom, Face* pFace, double const (&corners)[2][2], Arr<double> const (&params)[2]) {
  if (!pGeom || !pFace) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for trimSurfaceToEnvelope.");
  Surface const* const surface = pFace->getOwnSurface();
  double piece[2][2];
  if (surface->getEnvelopeCorners(piece)) return ERR_FAILURE;
  PieceRange const u = getPieceRange(piece[0][0], piece[1][0], corners[0][0], params[0], corners[1][0]);
  PieceRange const v = getPieceRange(piece[0][1], piece[1][1], corners[0][1], params[1], corners[1][1]);
  if (!u.hasCut() && !v.hasCut()) return ERR_SUCCESS;
  if (auto const* const ruled = surfaceCast<RuledSurf>(surface)) return trimRuledPiece(pGeom, pFace, *ruled, u);
  if (auto const* const revolved = surfaceCast<SurfRev>(surface)) return trimRevolvedPiece(pFace, *revolved, v);
  return ERR_SUCCESS;
}
