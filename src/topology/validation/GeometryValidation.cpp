// The checks of whole geometries.
#include "topology/validation/GeometryValidation.h"

#include <algorithm>
#include <unordered_set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceCoincidence.h"
#include "geomops/shells/GeomOrientation.h"
#include "geomops/shells/GeomValidateStopHere.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Geometry";

namespace {

// Tolerances lie strictly between these.
constexpr double TOL_TOO_SMALL = 1e-9, TOL_TOO_BIG = 0.1;

// Whether the faces run the same way from their edge, on one surface.
Err edgeHasOverlappingFaces(Edge const* edge, bool* overlap) {
  *overlap = false;
  // An edge with a missing face has nothing to overlap with, so the answer stays false and still
  // counts as success. The same holds for two faces that aren't coincident; directions are
  // compared for coincident faces only.
  if (!edge->getFace(0) || !edge->getFace(1)) return ERR_SUCCESS;
  if (!facesAreCoincident(edge->getFace(0), edge->getFace(1))) return ERR_SUCCESS;

  int const n = edge->numPnts(), middle = n / 2;
  if (n < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Edge has too few EdgePnts.");
  // The parameter must belong to the point that goes with it. With 5 points the middle one is
  // number 2 and t is 2 / 4 = 0.5; with 4 points it is number 2 as well, but t is 2 / 3. Two
  // points have no inner one, since n / 2 would pick the end, so their midpoint is interpolated.
  double const t = n == 2 ? 0.5 : double(middle) / (n - 1);
  EdgePnt const pnt = n == 2 ? EdgePnt::linCom(edge->getPnt(0), 0.5, edge->getPnt(1), 0.5) : edge->getPnt(middle);
  XYZ intoFaces[2];
  // Both directions start at the same point of the edge and lead into one face each. Where they
  // agree, the faces lie on top of each other instead of continuing one another across the edge.
  if (edge->computeEdgeNormalsInFaces(t, /*usePnt=*/true, &pnt, &intoFaces[0], &intoFaces[1], /*refined=*/nullptr)) {
    return ERR_FAILURE;
  }
  *overlap = vecsAreParallelApprox(intoFaces[0], intoFaces[1]) == 1;
  return ERR_SUCCESS;
}

// Runs the checks in their order and records the first problem.
class GeometryValidator {
 public:
  // Geometry, options and info are kept by reference, so they must outlive the validator, and info
  // must not be null.
  GeometryValidator(Geometry const& geom, DebugGeomValidationOptions const& options, GeomValidationInfo* info)
      : m_geom(geom),
        m_options(options),
        m_info(*info),
        m_mustBeClosed(GeomValidationOptions::closedGeomValidationType(options.getGeomValidationType())) {}

  // The chain stops at the first check that fails, so info describes one problem. The order
  // matters: checkActiveEdges() dereferences the listed edges without asking for null, which
  // checkEdgeList() has ruled out by then.
  bool run() {
    return checkFaceList() && checkEdgeList() && checkTolerances() && checkActiveFaces() && checkActiveEdges() &&
           (!m_mustBeClosed || !m_options.checkSolidOrVoidOrientation() || checkOrientation());
  }

 private:
  // The result is false in every case, so that callers can return it directly or write "condition
  // || fail(...)". The record is filled before geomValidateStopHere() gets it.
  bool fail(GeomValidationInfoType type, std::initializer_list<void const*> ptrs = {},
            std::initializer_list<int> ints = {}, std::initializer_list<double> doubles = {}) {
    m_info.set(type, ptrs, ints, doubles);
    geomValidateStopHere(m_options.getGeomValidateWarnType(), &m_info);
    return false;
  }

  bool checkFaceList() {
    std::unordered_set<GFace const*> visited;
    for (int i = 0; i < m_geom.m_faces.size(); ++i) {
      GFace const* const face = m_geom.m_faces[i];
      // Null has to be ruled out before the face is asked for its class. The index goes into the
      // record because a null pointer alone wouldn't tell which entry is meant.
      if (!face) return fail(GVI_NULL_FACE, {}, {i});
      if (!face->isKindOf(Face::s_GetARunTimeClass())) return fail(GVI_GFACE_NOT_A_FACE, {face}, {i});
      if (!visited.insert(face).second) return fail(GVI_REPEATED_FACE, {face}, {i});
    }
    return true;
  }

  bool checkEdgeList() {
    std::unordered_set<Edge const*> visited;
    for (int i = 0; i < m_geom.getEdgeList().size(); ++i) {
      Edge const* const edge = m_geom.getEdgeList()[i];
      if (!edge) return fail(GVI_NULL_EDGE, {}, {i});
      if (!visited.insert(edge).second) return fail(GVI_REPEATED_EDGE, {edge}, {i});
    }
    return true;
  }

  bool checkTolerances() {
    // Both limits are excluded: 1e-9 and 0.1 themselves are refused. A NaN fails both comparisons
    // and is refused too.
    auto const isAcceptable = [](double tol) { return tol > TOL_TOO_SMALL && tol < TOL_TOO_BIG; };
    double const tessTol = m_geom.getTessTol(), vertexTol = m_geom.getVertexTol();
    if (!isAcceptable(tessTol)) return fail(GVI_UNACCEPTABLE_TESS_TOL, {}, {}, {tessTol});
    return isAcceptable(vertexTol) || fail(GVI_UNACCEPTABLE_VERTEX_TOL, {}, {}, {vertexTol});
  }

  bool checkActiveFaces() {
    int count = 0;
    for (ConstActiveFaceIter it(&m_geom); !it.isDone(); it.increment(), ++count) {
      Face const* const face = it.data();
      // The face gets the record itself, so its failure is handed on without fail(), which would
      // set another type in its place.
      if (!face->debugValidate(m_geom.getTessEpsCntrl(), m_options, &m_info)) return false;
      if (m_mustBeClosed && face->isFlagSet(GF_TWO_SIDED)) {
        return fail(GVI_SOLID_OR_VOID_HAS_ACTIVE_TWO_SIDED_FACES, {face});
      }
    }
    // Only a solid or void needs an active face; other types pass with a count of zero.
    return !m_mustBeClosed || count > 0 || fail(GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_FACES);
  }

  // Edges of face regions don't count for the shell.
  bool checkActiveEdges() {
    crs::Set<GFace const*> regions;
    m_geom.getFaceRegions(&regions);
    int count = 0;
    for (int i = 0; i < m_geom.getEdgeList().size(); ++i) {
      Edge const* const edge = m_geom.getEdgeList()[i];
      if (!edge->isActive()) continue;
      bool const isOfShell = !m_geom.isFaceRegionEdge(edge, regions);
      // Edges of face regions are validated like the others. They are only left out of what
      // follows: the count, the need for two faces and the overlap check.
      if (!edge->internalValidate(m_geom.getTessEpsCntrl(), m_options, &m_info)) return false;
      if (!isOfShell) continue;
      ++count;
      if (m_mustBeClosed && (!edge->getFace(0) || !edge->getFace(1))) {
        return fail(GVI_SOLID_OR_VOID_NOT_CLOSED, {edge}, {i});
      }
      if (m_options.checkForOverlappingFaces() && !checkOverlap(edge)) return false;
    }
    return !m_mustBeClosed || count > 0 || fail(GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_EDGES);
  }

  // If the overlap can't be computed, the flag is still false, as edgeHasOverlappingFaces() sets
  // it first and changes it only on success. The edge then passes with a warning.
  bool checkOverlap(Edge const* edge) {
    bool overlap = false;
    if (edgeHasOverlappingFaces(edge, &overlap)) {
      A_WARN(
          8,
          "Geometry validation cannot determine if an edge has overlapping faces; skipping this check and proceeding "
          "with validations.");
    }
    return !overlap || fail(GVI_EDGE_HAS_OVERLAPPING_FACES, {edge});
  }

  // Faces of unknown orientation pass for those of a solid.
  bool checkOrientation() {
    bool pointsOut = true;
    if (computeGeomOrientation(&m_geom, &pointsOut)) {
      A_WARN(8, "computeGeomOrientation failed while validating geometry.");
      pointsOut = true;
    }
    // This runs for closed types only: a solid needs faces that point outwards, any other closed
    // type needs the opposite.
    return pointsOut == (m_options.getGeomValidationType() == GVT_SOLID) ||
           fail(GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION);
  }

  Geometry const& m_geom;
  DebugGeomValidationOptions const& m_options;
  GeomValidationInfo& m_info;
  bool const m_mustBeClosed;
};

// Serves both option classes. The orientation check goes on with a closed type and off with
// another one, so the two settings can't contradict each other.
template <class Options>
void setType(Options& options, GeomValidationType type) {
  options.setGeomValidationType(type);
  options.setCheckSolidOrVoidOrientation(GeomValidationOptions::closedGeomValidationType(type));
}

}

bool Geometry::internalValidate(DebugGeomValidationOptions const& options, GeomValidationInfo* info) const {
  GeomValidationInfo unused;
  // The validator needs somewhere to write, so a local record stands in for a null one. Clearing
  // it first keeps the result of an earlier validation from being taken for this one.
  if (!info) info = &unused;
  info->clear();
  return GeometryValidator(*this, options, info).run();
}

bool Geometry::validate(GeomValidationOptions const& options, GeomValidationInfo* info) const {
  DebugGeomValidationOptions all;
  // internalValidate() takes the debug options only, so the public ones are carried over into
  // them.
  all.setFromGeomValidationOptions(options);
  return internalValidate(all, info);
}

bool Geometry::validate(GeomValidationType type, GeomValidationInfo* info) const {
  GeomValidationOptions options;
  setType(options, type);
  return validate(options, info);
}

bool Geometry::debugValidate(DebugGeomValidationOptions const& options, GeomValidationInfo* info) const {
  return internalValidate(options, info);
}

bool Geometry::debugValidate(GeomValidationType type, GeomValidationInfo* info) const {
  DebugGeomValidationOptions options;
  setType(options, type);
  return internalValidate(options, info);
}

// An active edge with a missing or inactive face on either side makes the geometry open. Without
// active edges nothing is found and the answer is false, so isClosedVolume_() calls such a
// geometry closed.
bool Geometry::isGeometryOpen() const {
  auto const isActiveFace = [](Face const* face) { return face && face->isActive(); };
  Arr<Edge const*> edges;
  getEdges(edges, /*activeOnly=*/true);
  return std::any_of(edges.begin(), edges.end(), [&](Edge const* edge) {
    return !isActiveFace(edge->getFace(0)) || !isActiveFace(edge->getFace(1));
  });
}

bool GeometryValidation::isClosedVolume_(Geometry const* geometry) { return geometry && !geometry->isGeometryOpen(); }

// The number is compared with both ends of the range before it becomes an enum value. False can
// therefore also mean a null geometry or a type out of range, not just a failed validation.
bool dbgValidateGeom(Geometry const* geometry, int type) {
  return geometry && type >= GVT_OPEN_SHELL && type <= GVT_VOID &&
         geometry->debugValidate(static_cast<GeomValidationType>(type));
}
