/*
 * Decides whether the normals of a closed geometry point outwards by sending a ray at it from
 * outside and looking at the first face hit. A sample face, with a point inside it, gives the ray
 * its target. Directions from a fixed list are tried until one yields an unambiguous first hit;
 * when all of them fail, the next usable active face becomes the target. The sign of the cosine
 * between the ray and the normal at that first hit is the answer.
 */
#include "geomops/shells/GeomOrientation.h"

#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/PointInsideFace.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

constexpr int MAX_SAMPLE_FACES = 20;
constexpr int NUM_ORDINARY_RAYS = 3;                     // more of them are worth a warning
constexpr double GRAZING_COSINE = 0.017453292519943278;  // between ray and normal; one degree
constexpr double RAY_DIRECTIONS[][3] = {
    {2.718281828, 4.590452353, 6.028747135},  {1.755733488, -9.407805713, 0.363296299},
    {-2.156287612, 5.119352504, 7.965099156}, {0.6661072, 0.4828561, -0.3901362},
    {0.2141767, -0.9137154, -0.1572588},      {-0.5395785, 0.6711216, -0.958096},
};

struct Hit {
  // Starts far beyond real hits, so that the first comparison accepts whatever is found.
  double param = 1e30;  // on the ray
  double cosine = 0;    // between the ray and the normal of the face
};

// The next active face inside which a point is found.
Err findSample(TessEpsCntrl const& tols, ConstActiveFaceIter& it, Face const** face, double* pnt, double* uv) {
  // One call tries up to 20 faces. On success the iterator stays on the face found, so a caller
  // who wants another one has to step past it first.
  for (int i = 0; i < MAX_SAMPLE_FACES && !it.isDone(); ++i, it.increment()) {
    Err const err = findAPointInsideFace(it.data(), uv, tols);
    if (!err) {
      *face = it.data();
      it.data()->evaluate(uv, pnt);
      return ERR_SUCCESS;
    }
    if (err != ERR_SINGULAR) {
      A_WARN(
          5,
          "chooseSampleFaceForComputeGeomOrientation: findAPointInsideFace failed, but not with ERR_SINGULAR; trying "
          "another face.");
    }
  }
  return ERR_FAILURE;
}

// The first face on the way of a ray through the sample face. Nothing for a ray that meets an edge or grazes any face, or
// when two faces touch where it comes in: either may be the outer one.
std::optional<Hit> findFirstHit(Geometry const& geom, Face const* sampleFace, GLine const& ray, double tol) {
  Hit first;
  double nextParam = first.param;
  Arr<double[2]> uvs;
  Arr<GEdge*> edges;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    if (!intersectFaceWithLine(face, &ray, &uvs, tol, /*checkContainment=*/true, &edges) || uvs.empty()) {
      // Other faces may be missed, but the ray is aimed at a point inside the sample face, so a
      // miss there means that the intersection itself failed.
      if (face != sampleFace) continue;
      return A_FAIL(std::nullopt, 8, "Failed to find an intersection of the ray with pSampleFace.");
    }
    for (int i = 0; i < uvs.size(); ++i) {
      if (edges[i]) return std::nullopt;
      XYZ pnt, normal;
      face->evaluate(uvs[i], pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
      Hit hit;
      if (ray.projectPoint(pnt, /*foot=*/nullptr, &hit.param)) return std::nullopt;
      hit.cosine = vecDot(ray.getVec(), normal);
      if (std::fabs(hit.cosine) < GRAZING_COSINE) return std::nullopt;
      // The runner-up is the larger of the new hit and the best so far, so this must come before
      // first is replaced. With hits at 5, 3 and 4, nextParam goes 1e30, 5, 4 while first goes 5,
      // 3, 3.
      nextParam = std::min(nextParam, std::max(hit.param, first.param));
      if (hit.param < first.param) first = hit;
    }
  }
  // Across the face: a slanting ray makes the gap long.
  if (nextParam < UNSET_DOUBLE && (nextParam - first.param) * std::fabs(first.cosine) <= tol) return std::nullopt;
  return first;
}

// From rays that come from outside the geometry's box, the first one with a clear answer.
Err findOuterFace(Geometry const& geom, Face const* sampleFace, XYZ const& samplePnt, double distance, double tol,
                  Hit* outer) {
  std::optional<Hit> hit;
  for (int i = 0; i < int(std::size(RAY_DIRECTIONS)); ++i) {
    XYZ outwards = RAY_DIRECTIONS[i];
    (void)outwards.unit();
    // The line starts outside and runs back through the sample point, so smaller parameters are
    // nearer to the outside.
    GLine const ray(/*bounded=*/false, samplePnt + distance * outwards, -outwards);
    hit = findFirstHit(geom, sampleFace, ray, tol);
    if (!hit) continue;
    // The index is 3 at the fourth direction, the first one that gives this warning.
    if (i >= NUM_ORDINARY_RAYS) A_WARN(5, "It took more than three test rays to establish Geometry orientation");
    if (std::fabs(hit->cosine) > DOUBLE_EPS) break;
    A_WARN(5, "computeGeomOrientation: unexpected tangency or singularity; continuing.");
  }
  // For computeGeomOrientation this failure isn't final: it moves on to another sample face.
  if (!hit) return A_FAIL(ERR_FAILURE, 8, "Couldn't find a good test ray to establish Geometry orientation");
  *outer = *hit;
  return ERR_SUCCESS;
}

}

Err computeGeomOrientation(Geometry const* geom, bool* pointsOut) {
  if (pointsOut) *pointsOut = false;
  if (!geom || !pointsOut) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeGeomOrientation.");

  Face const* sampleFace = nullptr;
  XYZ samplePnt;
  UV sampleUV;
  if (chooseSampleFaceForComputeGeomOrientation(geom, &sampleFace, samplePnt, sampleUV)) return ERR_FAILURE;

  Outline box;
  if (geom->computeBBoxes(&box)) {
    return A_FAIL(ERR_FAILURE, 8, "Geometry::computeBBoxes failed in computeGeomOrientation.");
  }
  double const size = box.getDiagonalLength(), vertexTol = geom->getVertexTol();
  if (size < vertexTol) return A_FAIL(ERR_FAILURE, 8, "Zero-volume solid.");
  // Small geometries get a tighter tolerance: a diagonal of 0.01 leaves a hundredth of the vertex
  // tolerance. DOUBLE_EPS is the lower limit.
  double tol = size < 1 ? size * vertexTol : vertexTol;
  if (size < 1 && tol < DOUBLE_EPS) {
    A_WARN(8, "What happened to our constants? Vertex eps squared used to be bigger than double eps.");
    tol = DOUBLE_EPS;
  }

  // A ray from outside runs against an outward normal, so a cosine of -0.8 gives true and 0.8
  // gives false.
  Hit outer;
  ConstActiveFaceIter it(geom);
  // The sample point lies in the box, so a start three diagonals away from it is at least two
  // diagonals away from anything in the box.
  while (findOuterFace(*geom, sampleFace, samplePnt, 3 * size, tol, &outer)) {
    while (it.data() != sampleFace) it.increment();
    // The loop above catches up with the sample face the first time; later findSample has left the
    // iterator there already. Stepping past it keeps a failed face from being chosen again.
    it.increment();
    if (findSample(geom->getTessEpsCntrl(), it, &sampleFace, samplePnt, sampleUV)) return ERR_FAILURE;
  }
  if (!(outer.param > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "Inconsistency in computeGeomOrientation.");
  if (!(std::fabs(outer.cosine) > DOUBLE_EPS)) {
    return A_FAIL(ERR_FAILURE, 8, "Inconsistency in computeGeomOrientation: dpForClosestFace was not set properly.");
  }
  *pointsOut = outer.cosine < 0;
  return ERR_SUCCESS;
}

// The outputs that are given are cleared before the arguments are checked, so a failure leaves no
// stale face behind. A geometry without active faces counts as a bad argument.
Err chooseSampleFaceForComputeGeomOrientation(Geometry const* geom, Face const** face, double pnt[3], double uv[2]) {
  if (face) *face = nullptr;
  if (pnt) vecZero(pnt);
  if (uv) uv[0] = uv[1] = 0;
  if (!geom || !face || !pnt || !uv) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for chooseSampleFaceForComputeGeomOrientation.");
  }
  ConstActiveFaceIter it(geom);
  if (it.isDone()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for chooseSampleFaceForComputeGeomOrientation: Geometry has no active faces.");
  }
  return findSample(geom->getTessEpsCntrl(), it, face, pnt, uv);
}
