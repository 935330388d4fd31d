/*
 * Finds a point inside a face by laying one line of constant u or v through the largest loop box,
 * cutting it with the closed loops and taking the middle of the longest stretch inside. The face
 * itself then confirms the point before uv is written. If the line meets a corner or the stretch
 * is too short, an error comes back and no second line is tried. Two further functions work on
 * given points: one keeps the hits of a line within the outer loops, the other picks the nearest
 * candidate.
 */
#include "faceops/queries/PointInsideFace.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// Off the middle, where corners and symmetric holes are unlikely. Stored points depend on the digits.
constexpr double SCAN_SHARE = 0.314159, REST_SHARE = 0.6858409999999999;

// Of all closed loops, the one with the largest box decides where to scan.
Err findLargestEnvelope(Face const* face, Envelope const** largest) {
  double largestSize = 0;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen()) continue;
    Envelope const* const envelope = loop->getEnvelope();
    double size[2];
    if (!envelope || envelope->getDimensions(size)) return ERR_FAILURE;
    // One closed loop with a flat box, even a small hole, ends the search for the whole face.
    if (size[0] <= DOUBLE_EPS || size[1] <= DOUBLE_EPS) return ERR_SINGULAR;
    // Size is width plus height; of equal boxes the first stays.
    if (*largest && size[0] + size[1] <= largestSize) continue;
    *largest = envelope;
    largestSize = size[0] + size[1];
  }
  if (!*largest) return A_FAIL(ERR_FAILURE, 5, "Internal inconsistency: failed to find largest envelope");
  return ERR_SUCCESS;
}

// The points of a face whose coordinate `fixed` has the value.
struct ScanLine {
  // Indices into a UV: 0 for u, 1 for v. The line runs along the other coordinate than the fixed
  // one.
  int fixed, running;
  double value;

  explicit ScanLine(Envelope const& envelope) {
    double const width = envelope[1][0] - envelope[0][0], height = envelope[1][1] - envelope[0][1];
    // The line crosses the box the short way. A box from (0, 0) to (2, 10) fixes v at 10 *
    // 0.314159 = 3.14159 and lets u run.
    fixed = width <= height + DOUBLE_EPS ? 1 : 0;
    running = 1 - fixed;
    value = envelope[0][fixed] * REST_SHARE + envelope[1][fixed] * SCAN_SHARE;
  }

  UV at(double param) const {
    UV uv;
    uv[fixed] = value;
    uv[running] = param;
    return uv;
  }

  // A line through a corner doesn't tell whether it crosses there.
  Err cross(double const* start, double const* end, std::vector<double>* crossings) const {
    double const toLine = value - start[fixed], toEnd = end[fixed] - start[fixed];
    if (std::abs(toLine) <= DOUBLE_EPS || std::abs(toEnd - toLine) <= DOUBLE_EPS) return ERR_FAILURE;
    // The segment runs along the line at a distance, so there is no crossing, and the division
    // below would blow up.
    if (std::abs(toEnd) < DOUBLE_EPS) return ERR_SUCCESS;
    double const t = toLine / toEnd;
    // Outside 0 to 1 both ends lie on the same side of the line. From 1 to 5 with the line at 2, t
    // is 0.25, and the crossing lies a quarter of the way along.
    if (t > 0 && t < 1) crossings->push_back((1 - t) * start[running] + t * end[running]);
    return ERR_SUCCESS;
  }

  Err crossLoop(GEdgeLoop const& loop, std::vector<double>* crossings) const {
    GEdgeLoopPntIter it(loop);
    if (it.isDone()) return ERR_SUCCESS;
    UV const first = it.getUV();
    UV before = first;
    for (it.increment(); !it.isDone(); it.increment()) {
      if (Err const err = cross(before, it.getUV(), crossings)) return err;
      before = it.getUV();
    }
    // The iteration ends at the last point, so the segment back to the first is added here. If
    // both are the same point, it adds no crossing.
    return cross(before, first, crossings);
  }
};

struct Stretch {
  double start = 0, end = 0;
  double length() const { return end - start; }
};

// Between crossings the line is inside and outside by turns. The first of equal stretches wins.
Err findLongestStretch(Face const* face, ScanLine const& line, Stretch* longest) {
  std::vector<double> crossings;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen()) continue;
    if (Err const err = line.crossLoop(*loop, &crossings)) return err;
  }
  // An odd count can't be paired into entries and exits.
  if (crossings.empty() || crossings.size() % 2 != 0) return ERR_FAILURE;
  std::sort(crossings.begin(), crossings.end());
  // Crossings 1, 4, 6, 7 give the stretches 1 to 4 and 6 to 7; from 4 to 6 the line is in a hole
  // or outside. The sort is needed because each loop adds its crossings separately.
  for (size_t i = 0; i < crossings.size(); i += 2) {
    Stretch const stretch{crossings[i], crossings[i + 1]};
    if (stretch.length() > longest->length()) *longest = stretch;
  }
  if (longest->length() <= 0) return A_FAIL(ERR_FAILURE, 5, "Internal inconsistency: no segment was found.");
  return ERR_SUCCESS;
}

bool isOnOuterLoop(Arr<EdgeLoop const*> const& outerLoops, double const* uv, double tol, bool countBoundary) {
  return std::any_of(outerLoops.begin(), outerLoops.end(), [&](EdgeLoop const* loop) {
    PntWithinState const state =
        loop->pntWithin(uv, tol, /*edge=*/nullptr, /*box=*/nullptr, /*metric=*/nullptr, /*cache=*/nullptr);
    return state == PNT_INSIDE || (countBoundary && state == PNT_ON_BOUNDARY);
  });
}

}

Err findAPointInsideFace(Face const* face, double uv[2], double tol) {
  if (!face || !uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findAPointInsideFace.");
  if (!face->getFirstLoop()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no EdgeLoops.");

  Envelope const* envelope = nullptr;
  if (Err const err = findLargestEnvelope(face, &envelope)) return err;
  ScanLine const line(*envelope);
  Stretch stretch;
  if (Err const err = findLongestStretch(face, line, &stretch)) return err;

  double d1[2][3];
  face->evaluate(line.at(stretch.start), /*pnt=*/nullptr, d1);
  // The derivative along the line turns the parameter length into an estimate of the length in
  // space, taken at the start of the stretch. Below twice the tolerance the middle would be within
  // tol of both ends: 0.5 in parameters at 4 units each is 2, too short for a tol of 1.
  if (stretch.length() * vecLength(d1[line.running]) <= 2 * tol) return ERR_SINGULAR;

  UV const middle = line.at(0.5 * (stretch.start + stretch.end));
  PntWithinState state = PNT_OUTSIDE;
  if (face->isPntWithinFace(middle, tol, &state)) return ERR_FAILURE;
  // The middle is far enough from the ends of its stretch but may still be close to an edge beside
  // the line.
  if (state == PNT_ON_BOUNDARY) return ERR_SINGULAR;
  if (state == PNT_OUTSIDE) return A_FAIL(ERR_FAILURE, 8, "Unexpected: computed point lies outside the face.");
  std::copy_n(static_cast<double const*>(middle), 2, uv);
  return ERR_SUCCESS;
}

Err findAPointInsideFace(Face const* face, double uv[2], TessEpsCntrl const& tol) {
  return findAPointInsideFace(face, uv, tol.getVertexEps());
}

bool doesLineIntFaceInOuterBd(Face const* face, GLine const& line, Arr<double[2]>& hits, TessEpsCntrl const& tol,
                              bool countBoundary) {
  if (!intersectFaceWithLine(face, &line, &hits)) return false;
  Arr<EdgeLoop const*> outerLoops;
  face->getOuterLoops(&outerLoops, /*inner=*/nullptr);
  // Backwards, so that a removal doesn't shift hits that are still to be tested.
  for (int i = hits.size() - 1; i >= 0; --i) {
    bool isInEnvelope = false;
    // The envelope is a quick way to reject. If its test fails, the hit stays in and the loops
    // decide.
    bool const isFarOut = !face->isPntWithinEnvelope(hits[i], DOUBLE_EPS, &isInEnvelope) && !isInEnvelope;
    if (isFarOut || !isOnOuterLoop(outerLoops, hits[i], tol.getVertexEps(), countBoundary)) hits.remove(i);
  }
  return !hits.empty();
}

int findClosestPntOnFaceInArr(Face const* face, double const pnt[3], Arr<double[2]> const& uvs) {
  if (!face) return A_FAIL(-1, 5, "Invalid input for findClosestPntOnFaceInArr.");
  int closest = -1;
  double closestDist = 0;
  for (int i = 0; i < uvs.size(); ++i) {
    XYZ candidate;
    face->evaluate(uvs[i], candidate);
    double const dist = vecDist(pnt, candidate);
    // Of candidates equally near, the first one stays.
    if (closest >= 0 && dist >= closestDist) continue;
    closest = i;
    closestDist = dist;
  }
  return closest;
}
