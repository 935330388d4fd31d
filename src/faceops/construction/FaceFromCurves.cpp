#include "faceops/construction/FaceFromCurves.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "intersection/surfaceCurve/SurfaceFromCurves.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

constexpr double TEN_DEGREES = 0.17453292519943278;

// Where the face goes, and how it gets its tag.
struct FaceMaker {
  FaceHist const* hist;
  Geometry* geom;
  GeomGenerator* generator;

  Face* make(Owner<Surface> surface, bool isFlipped, char const* badInputWarning) const {
    if (!hist || geom) return new Face(hist, surface.release(), geom, isFlipped);
    if (!generator) return A_FAIL(nullptr, 5, "%s", badInputWarning);
    return new Face(*hist, generator, surface.release(), isFlipped);
  }
};

XYZ getUnitTangent(GCurve const& curve, double t) {
  XYZ tangent;
  curve.evaluate(/*normalized=*/true, t, nullptr, nullptr, nullptr, tangent);
  return tangent;
}

Face* createFaceFromLines(GLine const& line0, GLine const& line1, FaceMaker const& maker) {
  XYZ origin, x = line0.getVec(), y, normal;
  line0.getEnd(0, origin);
  vecCross(x, line1.getVec(), normal);
  vecCross(normal, x, y);
  if (x.unit() || y.unit() || normal.unit()) return nullptr;
  return maker.make(Owner<Surface>(new Plane(x, y, normal, origin)), /*isFlipped=*/false,
                    "Invalid input for createFaceFromLines");
}

// The cylinder on the arc, when the line runs along its axis. isSwapped: the line came second.
Face* createFaceFromLineAndArc(GLine const& line, GArc const& arc, bool isSwapped, FaceMaker const& maker) {
  XYZ normal;
  arc.getVecs(nullptr, nullptr, normal, nullptr);
  int const sense = vecsAreParallel(line.getVec(), normal);
  if (sense == 0) return nullptr;
  return maker.make(Owner<Surface>(new CylSurf(&arc)), (sense > 0) != isSwapped,
                    "Invalid input for createFaceFromLineAndArc.");
}

// The tangent must not come close to the unit direction anywhere between t0 and t1. Where it swings across the direction
// between two samples, finer ones decide.
bool curveStaysTransverseToDir(GCurve const& curve, XYZ const& dir, int numSamples, double t0, double t1, int depth) {
  AffineSpan span;
  if (!curve.findAffineSpan(&span) && (span.dimension() == 1 || span.dimension() == 2) &&
      addVectorToBasis(&span, dir, TessEpsCntrl().getVertexEps())) {
    return true;
  }
  constexpr int MAX_DEPTH = 5, NUM_FINER_SAMPLES = 5;
  XYZ crossBefore;
  double before = 0;
  bool hasBefore = false;
  for (int i = 0; i < numSamples; ++i) {
    double const t = t0 + i * (t1 - t0) / (numSamples - 1);
    XYZ const tangent = getUnitTangent(curve, t);
    if (tangent.length() < DOUBLE_EPS) continue;
    XYZ cross;
    vecCross(tangent, dir, cross);
    double const sine = cross.length();
    if (sine < TENTH_DEGREE) return false;
    if (hasBefore && vecDot(cross, crossBefore) < 0) {
      if (depth >= MAX_DEPTH || sine < TEN_DEGREES) return false;
      if (!curveStaysTransverseToDir(curve, dir, NUM_FINER_SAMPLES, before, t, depth + 1)) return false;
    }
    crossBefore = cross;
    before = t;
    hasBefore = true;
  }
  return true;
}

// The face of a curve that sweeps along a line: in the curve's plane when the line is, else on a ruled surface.
class SweptFaceMaker {
 public:
  SweptFaceMaker(GLine const& line, GCurve const& curve, bool isSwapped)
      : m_line(line), m_curve(curve), m_isSwapped(isSwapped), m_isFlipped(isSwapped) {}

  Face* make(FaceMaker const& maker) {
    static char const BAD_INPUT[] = "Invalid input for createFaceFromLineAndCurve";
    XYZ ends[2];
    if (m_line.isBound()) m_line.getEnds(ends[0], ends[1]);
    m_way = ends[1] - ends[0];
    if (vecUnit(m_way, m_dir)) return A_FAIL(nullptr, 5, "%s.", BAD_INPUT);

    if (findSurface()) return nullptr;
    if (!m_surface && makeRuledSurface()) return nullptr;
    return maker.make(std::move(m_surface), m_isFlipped, BAD_INPUT);
  }

 private:
  // Success without a surface: the general one is needed.
  Err findSurface() {
    switch (m_curve.curveType()) {
      case GCT_LINE:
        A_WARN(8, "Line/line case should have been handled by the caller.");
        return ERR_SUCCESS;
      case GCT_ARC:
        return findPlaneOfArc();
      case GCT_HELIX:
        m_surface = createSurfaceFromCurves(&m_line, &m_curve, /*setEnvelope=*/false, /*allowPlaneOfLineAndArc=*/false);
        return ERR_SUCCESS;
      default:
        findPlaneOfCurve();
        return ERR_SUCCESS;
    }
  }

  // How far the curve, seen along the normal, runs to the right of the sweep there.
  double getTurn(double t, XYZ const& normal) const {
    XYZ across;
    vecCross(m_dir, normal, across);
    return vecDot(getUnitTangent(m_curve, t), across);
  }

  void setPlane(XYZ const& normal, XYZ const& origin) {
    m_surface.reset(new Plane(normal, origin));
    m_isFlipped = !m_isSwapped;
  }

  Err findPlaneOfArc() {
    if (!m_curve.isKindOf(GArc::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
    XYZ normal, centre;
    static_cast<GArc const&>(m_curve).getVecs(nullptr, nullptr, normal, centre);
    if (!vecsAreOrthogonal(m_dir, normal)) return ERR_SUCCESS;
    double const turn = getTurn(OFF_THE_END, normal);
    if (turn < -DOUBLE_EPS) {
      normal = -normal;
    } else if (turn < DOUBLE_EPS) {
      A_WARN(5,
             "Orientation convention is ambiguous for this extruded arc edge; resulting geometry may be "
             "invalid.");
    }
    setPlane(normal, centre);
    return ERR_SUCCESS;
  }

  void findPlaneOfCurve() {
    XYZ const start = getUnitTangent(m_curve, 0), end = getUnitTangent(m_curve, 1);
    XYZ normal;
    vecCross(start, end, normal);
    bool const mayBeFlat =
        (vecsAreOrthogonal(m_dir, start) && vecsAreOrthogonal(m_dir, end)) || vecsAreOrthogonal(m_dir, normal);
    int dimension = 0;
    XYZ origin;
    double spanning[3][3];
    if (!mayBeFlat || m_curve.findAffineSpan(&dimension, origin, spanning) || dimension != 2) return;
    vecCross(spanning[0], spanning[1], normal);
    if (!vecsAreOrthogonal(m_dir, normal)) return;
    double turn = getTurn(0, normal);
    if (std::abs(turn) < DOUBLE_EPS) turn = getTurn(OFF_THE_END, normal);
    setPlane(turn < -DOUBLE_EPS ? -normal : normal, origin);
  }

  Err makeRuledSurface() {
    int numPnts = 0;
    if (Err const err = m_curve.getNumTessPnts(TessellationTols(1.0), &numPnts)) return err;
    if (!curveStaysTransverseToDir(m_curve, m_dir, numPnts, 0, 1, /*depth=*/0)) return ERR_SINGULAR;
    Owner<GCurve> const moved = m_curve.copy();
    bool runsAgainstSweep = false;
    if (!moved->move(m_way)) {
      m_surface = createRuledSurf_DEPRECATED(&m_curve, moved.get(), /*point1=*/nullptr, /*point2=*/nullptr,
                                             /*envelope=*/false, /*err=*/nullptr, /*type=*/nullptr, &runsAgainstSweep);
    }
    if (!m_surface) return A_FAIL(ERR_FAILURE, 5, "Cannot create a ruled surface.");
    m_isFlipped = runsAgainstSweep ? m_isSwapped : !m_isSwapped;
    return ERR_SUCCESS;
  }

  // The tangent there tells more than one at the end, which may run along the line.
  static constexpr double OFF_THE_END = 0.1;

  GLine const& m_line;
  GCurve const& m_curve;
  bool const m_isSwapped;
  XYZ m_way, m_dir;  // of the sweep; the second is of unit length
  Owner<Surface> m_surface;
  bool m_isFlipped;
};

Face* createFaceFromLineAndOther(GLine const& line, GCurve const& curve, bool isSwapped, FaceMaker const& maker) {
  if (auto const* const arc = curveCast<GArc>(&curve)) {
    Face* const face = createFaceFromLineAndArc(line, *arc, isSwapped, maker);
    if (face) return face;
  }
  return SweptFaceMaker(line, curve, isSwapped).make(maker);
}

}

Face* createFaceFromCurves(GCurve const* c0, GCurve const* c1, FaceHist const* hist, Geometry* geom,
                           GeomGenerator* generator) {
  if (!c0 || !c1) return A_FAIL(nullptr, 5, "Invalid input for createFaceFromCurves.");
  FaceMaker const maker{hist, geom, generator};
  GLine const *const line0 = curveCast<GLine>(c0), *const line1 = curveCast<GLine>(c1);
  if (line0 && line1) return createFaceFromLines(*line0, *line1, maker);
  if (line0) return createFaceFromLineAndOther(*line0, *c1, /*isSwapped=*/false, maker);
  if (line1) return createFaceFromLineAndOther(*line1, *c0, /*isSwapped=*/true, maker);
  if (c0->curveType() == GCT_ARC && c1->curveType() == GCT_ARC)
    return A_FAIL(nullptr, 5, "Creation of a face from two circles is not supported.");
  return A_FAIL(nullptr, 8, "Unknown curve type.");
}
