// How far a body reaches along a direction.

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

// Finds the lowest and highest height of a body along a direction by folding the heights of its
// active faces into one range. Geometry::findExtremaInDirection checks the input and sets the
// range to an empty, reversed state, then HeightMeasurer takes the faces in turn. A plane across
// the direction gives one height; other faces give the extremes of their edges and, if not planar,
// of their interior. The caller's range is widened in place, so after an error it may hold a
// partial result.
static char const A_SOURCE[] = "Geometry";

namespace {

Outline2d makeBox(Envelope const& env) {
  Outline2d box;
  box.addPoint(env[0]);
  box.addPoint(env[1]);
  return box;
}

// Keeps a reference to the tolerances and a pointer to the caller's range, so both must outlive
// it. The range must be set up beforehand, because add only ever widens it.
class HeightMeasurer {
 public:
  HeightMeasurer(TessEpsCntrl const& tols, XYZ const& unitDir, XYZ const& origin, double* range)
      : m_tols(tols), m_dir(unitDir), m_origin(origin), m_range(range) {}

  Err addFace(Face const& face) {
    Surface const* const surface = face.getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    bool isLevel;
    double height;
    if (Err err = checkLevel(*surface, &isLevel, &height)) return err;
    // One height settles a level face, so its loops are not looked at and may even be missing.
    if (isLevel) {
      add(height);
      return ERR_SUCCESS;
    }
    if (!face.getFirstLoop()) return A_FAIL(ERR_FAILURE, 5, "Face has no EdgeLoops.");
    if (Err err = addLoops(face, *surface)) return err;
    // On a plane height varies linearly, so the extremes lie on the boundary. A curved face can
    // bulge beyond its edges and needs its interior searched too.
    return surface->surfaceType() == SURF_TYPE_PLANE ? ERR_SUCCESS : addInterior(face);
  }

 private:
  void add(double height) {
    m_range[0] = std::min(m_range[0], height);
    m_range[1] = std::max(m_range[1], height);
  }

  // Whether the surface is a plane across the direction, all at one height.
  Err checkLevel(Surface const& surface, bool* isLevel, double* height) const {
    *isLevel = false;
    // The height stays unset for anything but a plane, so callers may read it only when isLevel is
    // true.
    if (surface.surfaceType() != SURF_TYPE_PLANE) return ERR_SUCCESS;
    auto const* const plane = surfaceCast<Plane>(&surface);
    if (!plane) return A_FAIL(ERR_FAILURE, 5, "Surface is null or has an unexpected type.");
    *isLevel = vecsAreParallel(plane->getNorm(), m_dir) != 0;
    *height = vecDot(plane->getOrigin() - m_origin, m_dir);
    return ERR_SUCCESS;
  }

  // Whether straight lines through any point of the surface lead up and down to the outer loops.
  bool reachesExtremaOnOuterLoops(Surface const& surface) const {
    if (surface.surfaceType() == SURF_TYPE_PLANE || surface.isParallelToVec(m_dir)) return true;
    // The straight lines of a cone run along its axis direction as well as outwards, so height
    // along them changes steadily and peaks at their ends.
    if (auto const* const cone = surfaceCast<ConeSurf>(&surface)) return vecsAreParallel(cone->getAxis(), m_dir) != 0;
    auto const* const revolved = surfaceCast<SurfRev>(&surface);
    return revolved && vecsAreParallel(revolved->getAxis(), m_dir) && revolved->getProfileCurveType() == GCT_LINE;
  }

  Err addLoops(Face const& face, Surface const& surface) {
    Outline2d faceBox;
    // With a single loop there is no hole to skip, so the envelope is not even fetched.
    if (face.getFirstLoop()->nextLoop() && reachesExtremaOnOuterLoops(surface)) {
      Envelope env;
      // On failure faceBox stays empty and no loop is skipped below, which costs time but loses no
      // extreme.
      if (face.getEnvelope(&env)) {
        A_WARN(8, "Face has an unset envelope.");
      } else {
        faceBox = makeBox(env);
      }
    }
    for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
      if (!faceBox.isEmpty() && isHoleWithin(*loop, faceBox)) continue;
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
        if (Err err = addEdge(*it.data(), face)) return err;
    }
    return ERR_SUCCESS;
  }

  // An outer loop counts even if others reach further in the parameter plane.
  static bool isHoleWithin(EdgeLoop const& loop, Outline2d const& faceBox) {
    Envelope const* const env = loop.getEnvelope();
    // Answers false, so a loop without an envelope is not taken for a hole and its edges are
    // measured.
    if (!env) return A_FAIL(false, 8, "Loop has an unset envelope.");
    return faceBox.containsOtherOutline(makeBox(*env), -DOUBLE_EPS) && !loop.isCCW();
  }

  // Each edge is measured once, from its side 0, unless a level face behind it has its height.
  Err addEdge(Edge const& edge, Face const& face) {
    if (getSideOfFace(&edge, &face) == 1) return ERR_SUCCESS;
    Face const* const other = edge.getFace(1);
    // The neighbour must be active, since only active faces are visited and add their own height.
    // On an upright cylinder with caps at 0 and 5, a rim with its cap on side 1 is skipped here,
    // and the caps supply 0 and 5.
    if (other && other->isActive() && other->getSurface()) {
      bool isLevel;
      double height;
      if (Err err = checkLevel(*other->getSurface(), &isLevel, &height)) return err;
      if (isLevel) return ERR_SUCCESS;
    }
    double range[2];
    if (edge.findExtremaInDirection(m_dir, m_tols, range, m_origin)) return ERR_FAILURE;
    add(range[0]);
    add(range[1]);
    return ERR_SUCCESS;
  }

  Err addInterior(Face const& face) {
    Arr<double[3]> dirs;
    dirs.append(m_dir);
    Arr<Arr<UV>> extrema[2];
    if (face.findInteriorExtremaInDirections(dirs, &extrema[0], &extrema[1])) return ERR_FAILURE;
    for (Arr<Arr<UV>> const& pnts : extrema) {
      // One direction went in, so each result must hold exactly one list. That list may be empty,
      // which adds no height.
      if (pnts.size() != 1) return A_FAIL(ERR_FAILURE, 5, "Invalid output from Face::findInteriorExtremaInDirections.");
      for (UV const& uv : pnts[0]) {
        XYZ pnt;
        face.evaluate(uv, pnt);
        add(vecDot(pnt - m_origin, m_dir));
      }
    }
    return ERR_SUCCESS;
  }

  TessEpsCntrl const& m_tols;
  XYZ const m_dir, m_origin;
  double* const m_range;
};

}

Err Geometry::findExtremaInDirection(double const* direction, double* range, double const* origin) const {
  // Reversed on purpose, so that the first height replaces both ends: heights 2 and then -1 give 2
  // to 2, then -1 to 2.
  if (range) {
    range[0] = UNSET_DOUBLE;
    range[1] = -UNSET_DOUBLE;
  }
  if (!direction || !range) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for  Geometry::findExtremaInDirection.");
  }
  XYZ unitDir;
  // Unit length makes the heights true distances: for direction (0, 0, 2) a point 5 above the
  // origin gives 5, not 10.
  if (vecUnit(direction, unitDir)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Zero length direction vector passed to Geometry::findExtremaInDirection.");
  }
  ConstActiveFaceIter it(this);
  // Without a face the range would stay reversed, so an empty body is an error and not a success.
  if (it.isDone()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Empty geometry passed to Geometry::findExtremaInDirection.");
  }
  HeightMeasurer measurer(m_tessEpsCntrl, unitDir, origin ? XYZ(origin) : XYZ(), range);
  for (; !it.isDone(); it.increment())
    if (Err err = measurer.addFace(*it.data())) return err;
  return ERR_SUCCESS;
}
