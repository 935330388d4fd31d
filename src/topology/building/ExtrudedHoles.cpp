// Openings through a body, along a direction.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanSolids.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/queries/PointInsideFace.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GOutliner.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

static char const A_SOURCE[] = "Geometry";

// A copy that runs counter-clockwise about the axis. The other way round an opening would be inside out, which adds to the
// body. The first curve stays the first: a prism stands on it, also where the outline leans.
static Owner<CurveLoop> copyCounterclockwise(CurveLoop const& outline, XYZ const& axis, TessEpsCntrl const& tols) {
  Owner<CurveLoop> result = outline.copy(/*keepTags=*/true);
  if (!result) return A_FAIL(nullptr, 5, "Cannot copy CurveLoop.");
  if (result->isCCW(axis, tols)) return result;
  result->flip();
  if (result->shiftCurves(1, /*allowOpenLoop=*/true)) return nullptr;
  return result;
}

// Cutting with a prism

// The stretch along the unit direction, from the start of the outline, in which the whole body lies.
static Err findRangeOfBody(Geometry const& body, CurveLoop const& outline, XYZ const& dir, double (&range)[2]) {
  Outline box;
  if (GOutliner::computeOutline(&body, &box)) {
    return A_FAIL(ERR_FAILURE, 5, "cutExtrudedHole cannot compute Geometry's bounding box.");
  }
  if (!outline.first()) return A_FAIL(ERR_FAILURE, 5, "Empty CurveLoop for getExtrudedHoleGeometry?");
  XYZ start;
  outline.first()->evaluate(/*normalized=*/true, 0, start);
  double const middle = vecDot((box.getMinimumPoint() + box.getMaximumPoint()) * 0.5 - start, dir);
  double const halfDiagonal = 0.5 * box.getDiagonalLength();
  range[0] = middle - halfDiagonal;
  range[1] = middle + halfDiagonal;
  return ERR_SUCCESS;
}

Err Geometry::getExtrudedHoleGeometry(CurveLoop* outline, double* direction, Geometry* result, double* range,
                                      LocalGeomGenerator* generator, int capKey, int edgeKey) {
  if (!outline || !direction || !result) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::getExtrudedHoleGeometry.");
  }
  XYZ dir;
  if (vecUnit(direction, dir)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null extrudeDir for getExtrudedHoleGeometry.");
  }
  double ends[2];
  if (range) {
    ends[0] = std::min(range[0], range[1]);
    ends[1] = std::max(range[0], range[1]);
  } else if (Err const err = findRangeOfBody(*this, *outline, dir, ends)) {
    return err;
  }
  Owner<CurveLoop> const profile = copyCounterclockwise(*outline, dir, m_tessEpsCntrl);
  if (!profile) return ERR_FAILURE;
  profile->move(dir * ends[0]);

  LocalGeomGenerator ownGenerator;
  GeneratorSwitcher switcher;
  if (!result->getCurGeomGenerator()) switcher.setAndSwitch(result, generator ? generator : &ownGenerator);
  if (result->extrudeCurveLoop(profile.get(), dir, ends[1] - ends[0], /*bottomType=*/-1, /*topType=*/-1, capKey,
                               edgeKey, ElementId(), ElementId())) {
    return A_FAIL(ERR_FAILURE, 5, "getExtrudedHoleGeometry cannot create an extrusion.");
  }
  return ERR_SUCCESS;
}

Err Geometry::cutExtrudedHole(CurveLoop* outline, double* direction, double* range, LocalGeomGenerator* generator,
                              int capKey, int edgeKey, bool handleNonManifoldConditions) {
  Geometry tool(m_tessEpsCntrl);
  Err const toolErr = getExtrudedHoleGeometry(outline, direction, &tool, range, generator, capKey, edgeKey);
  // The generator outlives the tool.
  if (generator) tool.clearGeomTableOfMembers(generator->getGeomTableForWrite());
  if (toolErr) return toolErr;

  BooleanOptionsCopy options;
  options.m_handleNonManifoldConditions = handleNonManifoldConditions;
  Err const err = booleanSolidsCopySecondOperand(this, &tool, BtDifference, options, /*bGeom0Inverted=*/false,
                                                 /*bGeom1Inverted=*/false);
  if (!err) return ERR_SUCCESS;
  return A_FAIL(err == ERR_TOPOLOGY ? ERR_TOPOLOGY : ERR_FAILURE, 5, "cutExtrudedHole cannot cut hole.");
}

// Cutting between two faces

namespace {

// Whether an outline, moved along a direction, meets a face.
class OutlineOnFace {
 public:
  OutlineOnFace(CurveLoop const& outline, double const* direction, TessEpsCntrl const& tols, bool useOldIntersectors)
      : m_outline(outline), m_direction(direction), m_tols(tols), m_useOldIntersectors(useOldIntersectors) {
    outline.first()->evaluate(/*normalized=*/true, 0, m_start);
  }

  // Where the outline's start meets the face. The normal may be null.
  bool findStart(Face const& face, XYZ& hit, double* normal = nullptr) const {
    GLine const line(/*bounded=*/false, m_start, m_direction);
    Arr<double[2]> uvs;
    if (!intersectFaceWithLine(&face, &line, &uvs, m_tols, /*checkContainment=*/true)) return false;
    int const nearest = findClosestPntOnFaceInArr(&face, m_start, uvs);
    if (nearest < 0) return false;
    face.evaluate(uvs[nearest], hit, nullptr, nullptr, normal);
    return face.isPlanar() || !startsBeside(face, vecDist(hit, m_start));
  }

  // Whether the whole outline makes a sound loop among those of the face. It is tried on a copy.
  bool fits(Face const& face, bool reversed, Geometry& scratch) const {
    Face* const copy = face.copy(/*hist=*/nullptr, &scratch, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    EdgeLoop* loop = nullptr;
    if (!copy || copy->projectCurveLoopOnto(&m_outline, m_direction, &scratch, &loop, /*copyTags=*/false, reversed) ||
        !loop) {
      return false;
    }
    EdgeIntersectionCheckOptions options;
    options.checkSelfIntersection = true;
    options.useOldModel = m_useOldIntersectors;
    return loop->isLoopOk(m_tols, options, /*checkOrientation=*/false, &face) && loop->loopsWithinOrientOk(&face);
  }

 private:
  // A curved face may be hit far away, although the outline starts near its surface: then it starts beside the face.
  bool startsBeside(Face const& face, double hitDist) const {
    double const eps = m_tols.getVertexEps();
    UV uv;
    double dist = 0;
    if (face.projectPntToSurf(m_start, uv, &dist) || dist >= 0.5 * hitDist - eps) return false;
    PntWithinState state = PNT_INSIDE;
    return !face.isPntWithinFace(uv, 5 * eps, &state) && state == PNT_OUTSIDE;
  }

  CurveLoop const& m_outline;
  double const* const m_direction;
  TessEpsCntrl const& m_tols;
  bool const m_useOldIntersectors;
  XYZ m_start;
};

}

Err Geometry::removeCutCheckOnly(CurveLoop const* outline, double* direction, Face const* faceA, Face const* faceB,
                                 bool fullCheck, int* firstIndex) const {
  if (firstIndex) *firstIndex = -1;
  if (!outline || !outline->first()) return ERR_BAD_ARGUMENTS;
  OutlineOnFace const checker(*outline, direction, m_tessEpsCntrl, useOldIntersectors());
  Face const* const faces[2] = {faceA, faceB};
  XYZ hits[2];
  for (int i : {0, 1}) {
    if (!checker.findStart(*faces[i], hits[i])) return ERR_NOT_APPLICABLE;
  }
  int const first = vecDot(hits[1] - hits[0], direction) >= 0 ? 1 : 0;
  if (fullCheck) {
    Geometry scratch(*this);
    for (int i : {0, 1}) {
      if (!checker.fits(*faces[i], /*reversed=*/i == first, scratch)) return ERR_NOT_APPLICABLE;
    }
  }
  if (firstIndex) *firstIndex = first;
  return ERR_SUCCESS;
}

Err Geometry::removeCut(CurveLoop* outline, double* direction, Face* faceA, Face* faceB, Arr<EdgeLoop*>* newLoops,
                        bool fullCheck, int faceKey, int edgeKey) {
  int firstIndex = -1;
  if (Err const err = removeCutCheckOnly(outline, direction, faceA, faceB, fullCheck, &firstIndex)) return err;
  if (firstIndex != 0 && firstIndex != 1) return A_FAIL(ERR_FAILURE, 8, "firstIdx is invalid.");
  if (firstIndex == 0) std::swap(faceA, faceB);

  // The new loop is a hole in the first face, which looks along the direction where a gap lies between the faces.
  XYZ start, normal;
  OutlineOnFace const checker(*outline, direction, m_tessEpsCntrl, useOldIntersectors());
  if (!checker.findStart(*faceA, start, normal)) return ERR_NOT_APPLICABLE;
  XYZ const axis = vecDot(normal, direction) < 0 ? XYZ(direction) : -XYZ(direction);
  Owner<CurveLoop> const profile = copyCounterclockwise(*outline, axis, m_tessEpsCntrl);
  if (!profile) return ERR_FAILURE;
  return extrudeFromFaceToFace(faceA, faceB, direction, profile.get(), newLoops, faceKey, edgeKey, ElementId(),
                               ElementId());
}
