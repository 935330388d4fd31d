// The path of a loft whose user has drawn none.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/Fitting.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/MultiSectionSweptBlendCreator.h"

static char const A_SOURCE[] = "MultiSectionSweptBlendCreator";

namespace {

// Needs two centroids apart from each other, since coincident ones give the line no direction.
Err joinCentroids(Arr<double[3]> const& centroids, Owner<GLine>* path) {
  if (vecAlmostEqual(centroids[0], centroids[1])) return ERR_FAILURE;
  path->reset(new GLine(centroids[0], centroids[1]));
  return ERR_SUCCESS;
}

// Bounds the line where the first and the last of the points lie beside it, and moves it into the first.
Err spanCentroids(Arr<double[3]> const& centroids, GLine& line) {
  double low = 1e30, high = -1e30;
  double const* start = nullptr;
  for (double const* centroid : centroids) {
    double t;
    // A centroid that cannot be projected is left out of the range.
    if (line.projectPoint(centroid, /*foot=*/nullptr, &t)) continue;
    if (t < low) {
      low = t;
      start = centroid;
    }
    if (t >= high) high = t;
  }
  // Also catches the case that no point was projected, so start is not null below.
  if (high <= low) return A_FAIL(ERR_FAILURE, 8, "Invalid parameter range");
  // Parameters 2, 5 and 9 give a line from 0 to 7 that starts at the centroid with parameter 2
  // itself, not at its foot on the fitted line.
  line.setOrigin(start);
  line.boundCurve(0, high - low);
  return ERR_SUCCESS;
}

Err fitPath(Arr<double[3]> const& centroids, Owner<GLine>* path) {
  auto const isAtFirst = [&](double const* centroid) { return vecAlmostEqual(centroids[0], centroid); };
  if (std::all_of(centroids.begin(), centroids.end(), isAtFirst)) return ERR_FAILURE;
  XYZ point, dir;
  if (Err const err = findLeastSquaresLineOfPoints(centroids, point, dir))
    return A_FAIL(err, 5, "findLeastSquaresLineOfPoints fails");
  XYZ const firstToLast = XYZ(centroids.back()) - XYZ(centroids.front());
  if (firstToLast.isZero()) A_WARN(8, "First and last profiles have coincident centroids");
  // A fitted line has no preferred sense, so it is turned to run from the first profile towards
  // the last; with a dot product near zero it stays as it is.
  if (vecDot(firstToLast, dir) + DOUBLE_EPS < 0) dir = -dir;
  Owner<GLine> line(new GLine(/*bounded=*/false, point, dir));
  line->boundCurve(0, 1);
  // The caller's path is set only after this has succeeded.
  if (Err const err = spanCentroids(centroids, *line)) return err;
  *path = std::move(line);
  return ERR_SUCCESS;
}

}

Err MultiSectionSweptBlendCreator::createArtificialPathForLoft(OwnerArr<CurveLoop> const& profiles, Owner<GLine>& path,
                                                               bool locked, Arr<double>* params) {
  path.reset();
  if (params) params->clear();
  int const count = profiles.size();
  if (count < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for createArtificialPathForLoft");
  if (locked && count != 2) return A_FAIL(ERR_FAILURE, 8, "Locked forms should only have two loops");
  Arr<double[3]> centroids(count);
  for (int i = 0; i < count; ++i)
    if (profiles[i]->getCentroid(centroids[i])) return ERR_FAILURE;
  if (Err const err = locked ? joinCentroids(centroids, &path) : fitPath(centroids, &path)) return err;
  if (!params) return ERR_SUCCESS;

  double range[2];
  if (path->getGeomParamRange(range)) return A_FAIL(ERR_FAILURE, 8, "Failed to get parameter range");
  // The profiles are spread evenly, wherever their centroids project: four of them on a range from
  // 0 to 9 get 0, 3, 6 and 9. With a count of at least 2 the divisor is not zero.
  params->append(range[0]);
  while (params->size() < count) params->append(params->back() + (range[1] - range[0]) / (count - 1));
  return ERR_SUCCESS;
}
