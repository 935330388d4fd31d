/*
 * Builds one piece of solid for each curve of a planar path, straight into the geometry: a line is
 * extruded between two mitre planes, an arc is revolved about its axis and then gets its slanted
 * ends sewn on. The profile is measured once, before the first piece, which also makes the working
 * copy of the loops. That copy then travels from curve to curve, each move starting where the last
 * one ended, so the pieces must be added in path order. Faces carry the tag of their path curve,
 * by which the arc step finds its own end faces again. The first error ends the sweep.
 */
#include "solids/sweeps/CreateSweptSolid_V0.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopArrays.h"
#include "geomops/sewing/SewShell.h"
#include "history/HistTableIters.h"
#include "history/HistTypes.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/sweeps/PathTangent.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateSweptSolid_OLD";

namespace {

// How far the profile reaches to each side of the path, along the frame's x axis.
struct ProfileReach {
  // Both are distances, so neg isn't a negative number, and after the first measured point neither
  // is below 0. A profile that lies between x = 2 and x = 5 has neg 0 and pos 5.
  double neg = -UNSET_DOUBLE, pos = -UNSET_DOUBLE;
};

// A curve of the path between its neighbours, which are null at the ends of an open path.
struct PathCurve {
  // Not const, because an arc's radius may be changed in place, in the path of the caller.
  GCurve* curve;
  // On a closed path of a single curve both are that curve itself.
  GCurve const *before, *after;
  // These go by the position in the list and are set on a closed path too, where the first and
  // last curves do have neighbours.
  bool isFirst, isLast;
};

// Call measureProfile once, then addPiece for each curve. The loops, the frame and the reach
// describe one profile together; measuring again would append a second set of loops.
class PlanarPathSweeper {
 public:
  PlanarPathSweeper(Geometry* geom, XYZ const& pathNormal) : m_geom(geom), m_pathNormal(pathNormal) {}

  Err measureProfile(OwnerArr<CurveLoop> const& loops, XYZ const& origin, XYZ const& tangent);
  Err addPiece(PathCurve const& path);

 private:
  Err moveProfileTo(GCurve const& curve);
  Err addLinePiece(PathCurve const& path);
  Err checkCorner(GLine const& line, Plane const* miters) const;
  Err addArcPiece(PathCurve const& path);
  Err makeRoomAroundAxis(GArc& arc, bool turnsToNeg) const;
  Err miterArc(PathCurve const& path);
  Face* findEndFace(FaceHistType type, int id) const;

  Geometry* m_geom;
  XYZ m_pathNormal;
  // Must match the present place of m_loops, since the next move is computed from here. The path
  // normal completes the frame and stays the same throughout.
  XYZ m_origin, m_x, m_tangent;  // the frame in which the profile stands now
  OwnerArr<CurveLoop> m_loops;
  ProfileReach m_reach;
  Owner<Face> m_miterFaces[2];  // as large as the profile; moved to each mitre in turn
};

Err PlanarPathSweeper::measureProfile(OwnerArr<CurveLoop> const& loops, XYZ const& origin, XYZ const& tangent) {
  m_origin = origin;
  // The x axis points to the right of the path when its normal points at the viewer: tangent
  // (1,0,0) and normal (0,0,1) give (0,-1,0). So reach.pos is the right side and reach.neg the
  // left.
  vecCross(tangent, m_pathNormal, m_x);
  m_tangent = tangent;
  Plane const plane(m_x, m_pathNormal, m_origin);
  Envelope envelope;
  for (int i = 0; i < loops.size(); ++i) {
    // The copies are moved along the path while the caller's loops stay where they are.
    m_loops.append(loops[i]->copy(/*keepTags=*/true));
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      Arr<double[3]> pnts;
      // Curves are measured at the points of their tessellation, so the reach of a curved edge is
      // exact only to that tolerance.
      if (tessellateCurve(curve.get(), TessellationTols(m_geom->getTessEpsCntrl()), nullptr, &pnts)) return ERR_FAILURE;
      for (auto const& pnt : pnts) {
        UV uv;
        if (plane.projectPntToSurf(pnt, uv)) return ERR_FAILURE;
        envelope.updateEnvelopeForPnt(uv);
        m_reach.neg = std::max({m_reach.neg, -uv.u, 0.0});
        m_reach.pos = std::max({m_reach.pos, uv.u, 0.0});
      }
    }
  }
  for (Owner<Face>& face : m_miterFaces) {
    // Each face owns a copy of the plane and belongs to no geometry, which lets
    // placeFaceOnMiterPlane_V0 move it freely.
    face.reset(new Face(/*hist=*/nullptr, plane.copyVirtual(/*copyEnvelope=*/false), /*geom=*/nullptr,
                        /*normalFlipped=*/false));
    // The face has no edges to bound it, so its size comes from the profile's envelope.
    face->updateEnvelopeForEnv(envelope, /*force=*/true);
  }
  return ERR_SUCCESS;
}

Err PlanarPathSweeper::addPiece(PathCurve const& path) {
  // Both kinds of piece expect the loops at the start of their curve.
  if (Err const err = moveProfileTo(*path.curve)) return err;
  return path.curve->curveType() == GCT_LINE ? addLinePiece(path) : addArcPiece(path);
}

Err PlanarPathSweeper::moveProfileTo(GCurve const& curve) {
  XYZ start, tangent, x;
  curve.evaluate(/*normalized=*/false, curve.getEndParam(0), start, nullptr, nullptr, tangent);
  vecCross(tangent, m_pathNormal, x);
  Trf trf;
  // The motion leads from the last stand to the new one, not from the original profile. It is
  // rigid, as both frames are built by the same cross product, so the profile keeps its shape and
  // its hand.
  if (!Trf::findRigidBodyTrf(m_origin, m_x, m_tangent, start, x, tangent, &trf) || transformCurveLoops(trf, &m_loops))
    return ERR_TOPOLOGY;
  // Updated only once the loops have really moved; otherwise frame and loops would part.
  m_origin = start;
  m_x = x;
  m_tangent = tangent;
  return ERR_SUCCESS;
}

// --- Lines

Err PlanarPathSweeper::addLinePiece(PathCurve const& path) {
  auto const* const line = dynamic_cast<GLine const*>(path.curve);
  if (!line) return ERR_TOPOLOGY;
  Plane miters[2];
  if (getMiterPlane_V0(path.before, line, m_pathNormal, &miters[0]) ||
      getMiterPlane_V0(line, path.after, m_pathNormal, &miters[1]))
    return ERR_FAILURE;
  if (Err const err = checkCorner(*line, miters)) return err;

  int const id = line->getTag();
  FaceHist const hists[2] = {{ExtrusionEnd0, path.isFirst ? -1 : id, -1}, {ExtrusionEnd1, path.isLast ? -1 : id, -1}};
  Face* faces[2];
  // The plane across the path looks backwards: for a line along x and normal z its axes are
  // (0,-1,0) and (0,0,1), whose cross product is (-1,0,0). That is outward at the start only,
  // hence the flip at the end.
  for (int end : {0, 1})
    faces[end] = new Face(&hists[end], miters[end].copyVirtual(/*copyEnvelope=*/false), m_geom,
                          /*normalFlipped=*/end == 1);
  return m_geom->extrudeCurveLoopsBetweenFaces(faces[0], faces[1], line->getVec(), m_loops, id, id,
                                               /*firstLoops=*/nullptr, /*secondLoops=*/nullptr, ElementId(),
                                               ElementId())
             ? ERR_TOPOLOGY
             : ERR_SUCCESS;
}

// The mitres mustn't meet within the profile.
Err PlanarPathSweeper::checkCorner(GLine const& line, Plane const* miters) const {
  OwnerArr<GCurve> corners;
  if (intersectSurfaces(&miters[0], &miters[1], &corners, /*analyticOnly=*/true)) return ERR_TOPOLOGY;
  // Parallel mitres have no line in common, so there is no corner that the profile could reach.
  if (corners.size() != 1) return ERR_SUCCESS;
  auto const* const corner = dynamic_cast<GLine const*>(corners[0]);
  if (!corner) return A_FAIL(ERR_FAILURE, 8, "Expected corner curve to be a line");
  XYZ lineStart;
  line.getEnd(0, lineStart);
  // The signed distance of the corner from the line along the frame's x axis. For a line from the
  // origin along x, with normal z, a corner at y = -3 gives 3, so a profile with pos 4 is refused
  // and one with pos 2 passes.
  double const dist = vecVolume(line.getVec(), m_pathNormal, XYZ(corner->getOrigin()) - lineStart);
  // A corner on the path itself counts even if the profile reaches 0 to that side. Beyond that the
  // comparison is strict: a profile whose rim just touches the corner is accepted.
  bool const isInProfile = std::fabs(dist) <= DOUBLE_EPS || (dist > 0 ? m_reach.pos > dist : m_reach.neg > -dist);
  return isInProfile ? ERR_TOPOLOGY : ERR_SUCCESS;
}

// --- Arcs

Err PlanarPathSweeper::addArcPiece(PathCurve const& path) {
  auto* const arc = dynamic_cast<GArc*>(path.curve);
  if (!arc) return ERR_TOPOLOGY;
  if (!arc->isBound()) return ERR_FAILURE;
  double range[2];
  arc->getEndParams(range);
  XYZ x, y, normal, centre;
  arc->getVecs(x, y, normal, centre);
  // Tells whether the centre is on the left, the neg side. An arc with rising parameters and a
  // normal along the path's turns left; reversing one of the two turns it right, reversing both
  // leaves it left.
  bool const turnsToNeg = (range[1] >= range[0]) != (vecDot(normal, m_pathNormal) < 0);
  if (Err const err = makeRoomAroundAxis(*arc, turnsToNeg)) return err;

  XYZ const toStart = std::cos(range[0]) * x + std::sin(range[0]) * y;
  // The axis is chosen so that the sweep angle is positive for either turn. With axis z and a
  // start on x, ahead is y, the way the path sets off.
  XYZ const axis = turnsToNeg ? m_pathNormal : -m_pathNormal;
  XYZ ahead;
  vecCross(axis, toStart, ahead);
  int const id = arc->getTag();
  if (createRevolvedSolid(centre, toStart, ahead, axis, m_loops, 0, std::fabs(range[1] - range[0]), m_geom, id, id,
                          path.isFirst, path.isLast, ElementId(), ElementId(), /*startCap=*/nullptr,
                          /*endCap=*/nullptr, /*options=*/nullptr, ExtrusionOfCurve))
    return ERR_TOPOLOGY;
  // Comes after the revolution, whose end faces it looks up.
  return miterArc(path);
}

// A profile that just touches the axis gets a hair's breadth.
Err PlanarPathSweeper::makeRoomAroundAxis(GArc& arc, bool turnsToNeg) const {
  double const radius = arc.getRadius(), reach = turnsToNeg ? m_reach.neg : m_reach.pos;
  // With a reach of 2, a radius of 3 passes untouched and 1.5 is refused. Only a radius that
  // equals the reach within DOUBLE_EPS is rewritten.
  if (radius > reach) return ERR_SUCCESS;
  if (radius + DOUBLE_EPS <= reach) return ERR_BAD_ARGUMENTS;
  arc.setRadius(reach + 1e-11);
  return ERR_SUCCESS;
}

Err PlanarPathSweeper::miterArc(PathCurve const& path) {
  GCurve const* const joined[2][2] = {{path.before, path.curve}, {path.curve, path.after}};
  bool isMitered[2] = {false, false};
  for (int end : {0, 1}) {
    GCurve const *const before = joined[end][0], *const after = joined[end][1];
    // At a smooth joint the flat end of the revolved piece already stands across the path, so only
    // a change of direction needs a mitre.
    isMitered[end] = before && after && !vecIsNull(getPathTangent(*before, 1) - getPathTangent(*after, 0));
    Plane miter;
    if (isMitered[end] && (getMiterPlane_V0(before, after, m_pathNormal, &miter) ||
                           placeFaceOnMiterPlane_V0(miter, m_miterFaces[end].get())))
      return ERR_TOPOLOGY;
  }
  if (!isMitered[0] && !isMitered[1]) return ERR_SUCCESS;

  // The caps at the ends of the path have no key: an arc there can't have a mitre, not even at its other end.
  int const id = path.curve->getTag();
  // Both are looked up before any sewing changes the piece.
  Face* const endFaces[2] = {findEndFace(ExtrusionEnd0, id), findEndFace(ExtrusionEnd1, id)};
  if (!endFaces[0] || !endFaces[1]) return ERR_TOPOLOGY;
  for (int end : {0, 1}) {
    if (!isMitered[end]) continue;
    Arr<Face const*> targets;
    targets.append(m_miterFaces[end].get());
    crs::Set<Face*> replaced;
    replaced.insert(endFaces[end]);
    if (SewShell(m_geom, &targets, &replaced, SSD_NONE, /*pNewFaces=*/nullptr, /*allowFixingInvalidSideFaces=*/false,
                 /*splitDisjointTopFaces=*/true))
      return ERR_TOPOLOGY;
  }
  return ERR_SUCCESS;
}

Face* PlanarPathSweeper::findEndFace(FaceHistType type, int id) const {
  GeomGenerator* const generator = m_geom->getCurGeomGenerator();
  int tag = -1;
  // The search is inexact and may bring faces of other curves, so the key at index 1 is compared
  // as well. If several match, the last one wins.
  for (MatchingFaceTableIter it(*generator, FaceHist(type, id, -1), /*exact=*/false); !it.isDone(); ++it)
    if (it.getFaceHist().getKeys()[1] == id) tag = it.getId();
  return dynamic_cast<Face*>(generator->getGeomFromIdForWrite(tag));
}

}

Err createSweptSolid_V0(Geometry* geometry, double const* pathNormal, double const* profileNormal,
                        double const* profileOrigin, OwnerArr<CurveLoop>& profileLoops, CurveLoop const& path) {
  if (!geometry || !geometry->getCurGeomGenerator()) return ERR_BAD_ARGUMENTS;
  PlanarPathSweeper sweeper(geometry, pathNormal);
  if (Err const err = sweeper.measureProfile(profileLoops, profileOrigin, profileNormal)) return err;

  Arr<Owner<GCurve>> const& curves = path.getCurves();
  int const last = curves.size() - 1;
  bool const isClosed = !path.isOpen();
  for (int i = 0; i <= last; ++i) {
    // A closed path wraps around: of four curves, curve 0 comes after curve 3 and curve 3 before
    // curve 0. Without this the seam would get flat caps instead of mitres.
    GCurve const* const before = i > 0 ? curves[i - 1].get() : isClosed ? curves[last].get() : nullptr;
    GCurve const* const after = i < last ? curves[i + 1].get() : isClosed ? curves[0].get() : nullptr;
    if (Err const err = sweeper.addPiece({curves[i].get(), before, after, i == 0, i == last})) return err;
  }
  return ERR_SUCCESS;
}

Err getMiterPlane_V0(GCurve const* before, GCurve const* after, double const* pathNormal, Plane* plane) {
  if (!before && !after) return ERR_BAD_ARGUMENTS;
  XYZ const normal = pathNormal;
  XYZ pnt, x;
  if (after)
    after->getEnd(0, pnt);
  else
    before->getEnd(1, pnt);
  if (before && after) {
    // Halfway from where the path comes from to where it goes.
    XYZ const back = -getPathTangent(*before, 1);
    XYZ aside;
    vecCross(normal, back, aside);
    // Turning by half the angle also works where the path runs straight on, where the sum of both
    // directions would vanish. With normal z and back (-1,0,0), a right turn to (0,-1,0) is 90
    // degrees, so x is (-0.71,-0.71,0); going straight is 180 degrees and gives (0,-1,0).
    double const half = vecAngle(back, getPathTangent(*after, 0), normal) / 2;
    x = std::cos(half) * back + std::sin(half) * aside;
  } else {
    vecCross(before ? getPathTangent(*before, 1) : getPathTangent(*after, 0), normal, x);
  }
  plane->setVecs(x, normal, /*normal=*/nullptr, pnt);
  return ERR_SUCCESS;
}

Err placeFaceOnMiterPlane_V0(Plane const& miterPlane, Face* face) {
  auto const* const plane = dynamic_cast<Plane const*>(face->getSurface());
  if (!plane) return ERR_BAD_ARGUMENTS;
  Trf trf;
  if (!Trf::findRigidBodyTrf(plane->getOrigin(), plane->getXDir(), plane->getYDir(), miterPlane.getOrigin(),
                             miterPlane.getXDir(), miterPlane.getYDir(), &trf))
    return ERR_FAILURE;
  return face->transformIsolatedFace(trf) ? ERR_FAILURE : ERR_SUCCESS;
}
