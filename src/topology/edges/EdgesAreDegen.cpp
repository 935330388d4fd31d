#include "topology/edges/EdgesAreDegen.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceType.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

static bool runsAlongU(UV const& dir) { return vecsAreParallel2d(dir, UV(1, 0)) != 0; }

// How many places along a line the scale across it must be measured at.
static int countScaleSamples(SurfaceType type, UV const& dir) {
  switch (type) {
    case SURF_TYPE_PLANE:
      return 0;
    case SURF_TYPE_CYLSURF:
      return 1;
    case SURF_TYPE_CONESURF:
      return runsAlongU(dir) ? 1 : 2;
    case SURF_TYPE_SURFREV:
      return runsAlongU(dir) ? 1 : 3;
    default:
      return 3;
  }
}

// The longest way in space for a unit step across the line from a0 to a1 in (u, v), but at least 1.
static double findScaleAcross(Face const& face, UV const& a0, UV const& a1, UV const& dir) {
  int const numSamples = countScaleSamples(face.surfaceType(), dir);
  double scale = 1.0;
  for (int i = 0; i < numSamples; ++i) {
    double const t = numSamples == 1 ? 0 : double(i) / (numSamples - 1);
    XYZ pnt, D1[2];
    face.evaluate(a0 * (1 - t) + a1 * t, pnt, reinterpret_cast<double(*)[3]>(D1));
    scale = std::max(scale, (D1[0] * dir.v - D1[1] * dir.u).length());
  }
  return scale;
}

bool edgesAreDegen(Edge const* e1, Edge const* e2, Face const* face, TessEpsCntrl const& tol, bool signTest,
                   bool oppositeOnly, bool noScale) {
  int const side1 = e1->getSide(face), side2 = e2->getSide(face);
  if (side1 < 0 || side2 < 0 || !e1->lineOnFace(side1) || !e2->lineOnFace(side2)) return false;
  UV a0, a1, b0, b1, dir1, dir2;
  if (e1->evalUVAlongFaceLoop(0, side1, a0, dir1) || e1->evalUVAlongFaceLoop(1, side1, a1) ||
      e2->evalUVAlongFaceLoop(0, side2, b0) || e2->evalUVAlongFaceLoop(1, side2, b1, dir2)) {
    return false;
  }
  if (dir1.makeUnit() || dir2.makeUnit()) return A_FAIL(false, 5, "Degenerate edge(s) in edgesAreDegen.");
  int const sense = vecsAreParallel2d(dir1, dir2);
  if (sense == 0 || (oppositeOnly && sense > 0)) return false;

  double const offset = std::max(std::abs(vecCross2d(b1 - a0, dir1)), std::abs(vecCross2d(b0 - a1, dir1)));
  double const scale = noScale ? 1.0 : findScaleAcross(*face, a0, a1, dir1);
  if (offset * scale > tol.getVertexEps()) return false;

  double const startBeyondEnd = vecDot2d(b0 - a1, dir1), endBeyondStart = vecDot2d(b1 - a0, dir1);
  if (signTest) return startBeyondEnd * endBeyondStart <= 0;
  double const length = vecDist2d(a0, a1) - DOUBLE_EPS;
  return endBeyondStart <= length && startBeyondEnd >= -length;
}
