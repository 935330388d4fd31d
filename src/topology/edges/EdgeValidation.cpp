// The checks of single edges.

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeomValidateStopHere.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Edge";

static DebugModes::DebugMode const s_allowCoarseTessellations(
    "AllowCoarseEdgeTessellations", 5,
    "Allow coarse edge tessellations when validating geometry (up to 10x the usual limit).");

namespace {

constexpr double BARELY_TOO_COARSE = 1.05, STILL_ALLOWED = 10.0;  // distances from the chord, in tolerances
constexpr int SAMPLES_PER_CHORD = 10;                             // with both ends

// Runs the checks in their order and records the first problem.
class EdgeValidator {
 public:
  EdgeValidator(Edge const& edge, TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                GeomValidationInfo* info)
      : m_edge(edge), m_tol(tol), m_options(options), m_info(*info) {}

  bool run() {
    return checkFaces() && checkPointCount() && checkExtent() &&
           (!m_options.checkEdgeTessellation() || (checkCoincidence() && checkCoarseness())) &&
           (!m_options.checkForShortEdges() || checkLength());
  }

 private:
  bool fail(GeomValidationInfoType type, std::initializer_list<int> ints = {},
            std::initializer_list<double> doubles = {}) {
    m_info.set(type, {&m_edge}, ints, doubles);
    geomValidateStopHere(m_options.getGeomValidateWarnType(), &m_info);
    return false;
  }

  bool checkFaces() {
    Face const* const faces[2] = {m_edge.getFace(0), m_edge.getFace(1)};
    if (!faces[0] && !faces[1]) return fail(GVI_ACTIVE_EDGE_HAS_NO_FACES);
    if (faces[0] == faces[1]) return fail(GVI_FACES_OF_EDGE_ARE_IDENTICAL);
    for (Face const* face : faces) {
      if (face && !face->isActive()) return fail(GVI_ACTIVE_EDGE_HAS_AN_INACTIVE_FACE);
    }
    for (int side : {0, 1}) {
      if (!faces[side]) continue;
      m_surfaces[side] = faces[side]->getSurface();
      if (!m_surfaces[side]) return fail(GVI_EDGE_HAS_FACE_WITH_NO_SURFACE);
    }
    return true;
  }

  bool checkPointCount() {
    int const n = m_edge.numPnts();
    return n >= (m_edge.is3DArc() ? 3 : 2) || fail(GVI_EDGE_HAS_TOO_FEW_EDGEPNTS, {n});
  }

  bool checkExtent() {
    bool const isDegenerate = edgeIsDegenerate(&m_edge, m_tol);
    if (isDegenerate && !m_options.allowDegenerateEdges()) return fail(GVI_EDGE_IS_DEGENERATE);
    return isDegenerate || !edgeIsClosed(&m_edge, &m_tol) || fail(GVI_EDGE_IS_CLOSED);
  }

  bool checkCoincidence() {
    if (!m_surfaces[0] || !m_surfaces[1]) return true;
    double const tol = m_tol.getVertexEps();
    for (int i = 0; i < m_edge.numPnts(); ++i) {
      double const dist = vecDist(evaluate(0, m_edge.getPnt(i)), evaluate(1, m_edge.getPnt(i)));
      if (!(dist <= tol)) return fail(GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT, {i}, {dist, tol});
    }
    return true;
  }

  // Whether the edge stays near the chords between its points.
  bool checkCoarseness() {
    double dist = 0;
    if (measureCoarseness(&dist)) return fail(GVI_EDGE_TESSELLATION_TOO_COARSE);
    double const tol = m_tol.getTessTol();
    if (dist <= tol) return true;
    if (dist < BARELY_TOO_COARSE * tol) {
      A_WARN(5, "Edge tessellation is a little too coarse, but probably acceptable.");
      return true;
    }
    if (s_allowCoarseTessellations.isSet() && dist < STILL_ALLOWED * tol) {
      A_WARN(5, "Coarse edge tessellation; maxTessToEdgeDist/tessEps = %.2lf.", dist / tol);
      return true;
    }
    return fail(GVI_EDGE_TESSELLATION_TOO_COARSE, {}, {dist, tol});
  }

  Err measureCoarseness(double* maxDist) const {
    int const side = m_surfaces[0] ? 0 : 1, numChords = m_edge.numPnts() - 1;
    Owner<GCurve> const refinementCurve = getRefinementCurveForEdge(&m_edge);
    XYZ start = evaluate(side, m_edge.getPnt(0));
    for (int i = 0; i < numChords; ++i) {
      XYZ const end = evaluate(side, m_edge.getPnt(i + 1));
      GLine const chord(start, end);
      for (int k = 0; k < SAMPLES_PER_CHORD; ++k) {
        double const t = double(i) / numChords + double(k) / ((SAMPLES_PER_CHORD - 1) * numChords);
        EdgePnt pnt;
        if (Err const err = evalPnt(t, refinementCurve.get(), &pnt)) return err;
        double dist = 0;
        if (chord.projectPoint(evaluate(side, pnt), /*foot=*/nullptr, /*t=*/nullptr, /*normalized=*/false, &dist)) {
          return ERR_FAILURE;
        }
        *maxDist = std::max(*maxDist, dist);
      }
      start = end;
    }
    return ERR_SUCCESS;
  }

  Err evalPnt(double t, GCurve const* refinementCurve, EdgePnt* pnt) const {
    if (!evalRefinedEdgePoint(&m_edge, t, pnt, refinementCurve, /*refineParam=*/false)) return ERR_SUCCESS;
    A_WARN(5, "evalRefinedEdgePoint failed in Edge::internalValidate; proceeding with a non-refined EdgePnt.");
    if (!m_edge.evalUV(t, pnt)) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5,
                  "Edge::evalUV failed in Edge::internalValidate; this edge will be reported as having a coarse "
                  "tessellation.");
  }

  bool checkLength() {
    bool isTooShort = false;
    double length = 0, tol = 0;
    if (isEdgeTooShort(&m_edge, &m_tol, /*warn=*/false, &isTooShort, &length, &tol)) {
      return A_FAIL(true, 8,
                    "Edge validation cannot determine if an edge is too short; skipping this check and proceeding with "
                    "validations.");
    }
    return !isTooShort || fail(GVI_EDGE_IS_TOO_SHORT, {}, {length, tol});
  }

  XYZ evaluate(int side, EdgePnt const& pnt) const {
    XYZ xyz;
    m_surfaces[side]->evaluate(pnt[side], xyz);
    return xyz;
  }

  Edge const& m_edge;
  TessEpsCntrl const& m_tol;
  DebugGeomValidationOptions const& m_options;
  GeomValidationInfo& m_info;
  Surface const* m_surfaces[2] = {nullptr, nullptr};
};

}

bool Edge::internalValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                            GeomValidationInfo* info) const {
  GeomValidationInfo unused;
  if (!info) info = &unused;
  info->clear();
  return !isActive() || EdgeValidator(*this, tol, options, info).run();
}

bool Edge::validate(TessEpsCntrl const& tol, AdvancedGeomValidationOptions const& options,
                    GeomValidationInfo* info) const {
  DebugGeomValidationOptions all;
  all.setFromAdvancedGeomValidationOptions(options);
  return internalValidate(tol, all, info);
}

bool Edge::validate(TessEpsCntrl const& tol, GeomValidationOptions const& options, GeomValidationInfo* info) const {
  DebugGeomValidationOptions all;
  all.setFromGeomValidationOptions(options);
  return internalValidate(tol, all, info);
}

bool Edge::validate(TessEpsCntrl const& tol, GeomValidationInfo* info) const {
  return validate(tol, GeomValidationOptions(), info);
}

bool Edge::debugValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                         GeomValidationInfo* info) const {
  return internalValidate(tol, options, info);
}

bool Edge::debugValidate(TessEpsCntrl const& tol, GeomValidationInfo* info) const {
  return internalValidate(tol, DebugGeomValidationOptions(), info);
}
