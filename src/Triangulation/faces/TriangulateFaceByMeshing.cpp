#include "Triangulation/faces/TriangulateFaceByMeshing.h"

#include <algorithm>
#include <cmath>

#include "Triangulation/delaunay/MeshSteps.h"
#include "Triangulation/faces/IsolineValues.h"
#include "Triangulation/faces/StripChecks.h"
#include "Triangulation/faces/StripFacets.h"
#include "Triangulation/faces/StripTriangles.h"
#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/GOutliner.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingChecks.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceTriangulation";

namespace {

struct StripGrid {
  int d = 0;                  // the coordinate that is constant on an isoline: 0 u, 1 v
  double stepAlong = 0;       // from isoline to isoline
  double stepAcross = 0;      // along them
  bool followsCurves = true;  // else the boundary runs straight between the points of its edges
};

// The direction that suits the surface, whatever the steps are; -1 for none.
int getPreferredIsolineDirection(Surface const* surface) {
  switch (surface->surfaceType()) {
    case SURF_TYPE_CYLSURF:
    case SURF_TYPE_CONESURF:
      return 1;
    case SURF_TYPE_RULEDSURF:
      return 0;
    case SURF_TYPE_SURFREV:
      break;
    default:
      return -1;
  }
  auto const* const revolved = surfaceCast<SurfRev>(surface);
  if (!revolved) return -1;
  switch (revolved->getGeomType()) {
    case SurfRev::SurfRevPlane:
    case SurfRev::SurfRevCone:
      return 1;
    case SurfRev::SurfRevTorus:
    case SurfRev::SurfRevSphere: {
      double distance, radius;
      return !revolved->getTorusRadii(&distance, &radius) && radius > distance ? 1 : -1;
    }
    default:
      return -1;
  }
}

Err makeGrid(Face const* face, FacetCntrl const* control, StripGrid* grid) {
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
  Outline box;
  if (GOutliner::computeOutline(face, &box)) return ERR_FAILURE;
  double steps[2];
  if (surface->getMeshStep(control->m_tolerance, control->m_maxAngle, /*useTessGrid=*/false, /*flag=*/true, steps))
    return ERR_FAILURE;
  (void)getWorldSizesOfDeltaUV(face, control, &steps[0], &steps[1], /*worldSizeU=*/nullptr, /*worldSizeV=*/nullptr);
  Envelope env;
  double range[2];
  if (std::min(std::fabs(steps[0]), std::fabs(steps[1])) <= DOUBLE_EPS) return ERR_STEP_TOO_SMALL;
  if (face->getEnvelope(&env) || env.getDimensions(range)) return A_FAIL(ERR_FAILURE, 5, "Unset face envelope.");
  if (std::min(std::fabs(range[0]), std::fabs(range[1])) <= DOUBLE_EPS) return ERR_STEP_TOO_SMALL;

  double numSteps[2];
  for (int i : {0, 1}) numSteps[i] = std::floor(range[i] / steps[i]);
  int const preferred = getPreferredIsolineDirection(surface);
  grid->d = preferred >= 0 ? preferred : numSteps[0] > numSteps[1] ? 1 : 0;
  grid->stepAlong = range[grid->d] / std::max(1.0, numSteps[grid->d]);
  grid->stepAcross = range[1 - grid->d] / std::max(1.0, numSteps[1 - grid->d]);
  return ERR_SUCCESS;
}

// The steps come from the stored envelope, which may be damaged, but the strips reach as far as the edges.
bool needsTooManyPoints(Envelope const& box, StripGrid const& grid) {
  constexpr double MOST_POINTS = 5e6;  // far more than any face needs
  double size[2];
  if (box.getDimensions(size)) return false;
  return (size[grid.d] / grid.stepAlong + 1) * (size[1 - grid.d] / grid.stepAcross + 1) > MOST_POINTS;
}

Envelope findBox(Face const* face) {
  Envelope box;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Envelope edgeBox;
    if (!it.data()->calculateEnvelope(it.data()->getSide(face), &edgeBox)) box.updateEnvelopeForEnv(edgeBox);
  }
  return box;
}

Envelope findBox(Arr<LoopPolygon> const& polygons) {
  Envelope box;
  for (LoopPolygon const& polygon : polygons)
    for (LoopPolygonPoint const& pnt : polygon) box.updateEnvelopeForPnt(pnt.uv);
  return box;
}

// The polygons of the closed loops. An open loop has an empty one.
Arr<LoopPolygon> makePolygons(Face const* face, StripGrid const& grid) {
  double const step = grid.followsCurves ? grid.stepAcross : HUGE_VAL;
  Arr<LoopPolygon> polygons;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
    polygons.append(loop->isOpen() ? LoopPolygon() : polygonFromLoop(face, loop, 1 - grid.d, step));
  return polygons;
}

bool hasOuterLoop(Face const* face) {
  Arr<EdgeLoop const*> outer, inner;
  face->getOuterLoops(&outer, &inner);
  return !outer.empty();
}

Arr<double> findIsolineValues(Arr<LoopPolygon> const& polygons, StripGrid const& grid) {
  Arr<double> turningValues;
  for (LoopPolygon const& polygon : polygons)
    for (double const value : collectTurningValues(polygon, grid.d)) insertSortedWithTolerance(value, &turningValues);
  return makeIsolineValues(turningValues, grid.stepAlong);
}

bool triangulateStrips(Face const* face, FacetCntrl const* control, StripGrid const& grid,
                       Arr<double> const& isolineValues, Arr<LoopPolygon> const& polygons,
                       Owner<FacetedTopology>* topology, OwnerArr<Arr<double[2]>>* outlines) {
  bool const makesFacets = topology && *topology;
  Arr<double[2]> uvs;
  Arr<int[3]> triangles;
  Arr<StripQuad> quads;
  bool const polygonsRunCCW = runCounterClockwise(polygons);
  Isoline previous;
  for (double const value : isolineValues) {
    Isoline isoline;
    isoline.value = value;
    findIsolineCrossings(face, grid.d, value, polygons, grid.followsCurves, &isoline.fromAbove, &isoline.fromBelow);
    if (&value == isolineValues.begin()) isoline.fromBelow.clear();  // no strip lies below it
    isoline.points = tessellateIsoline(isoline.fromAbove, isoline.fromBelow, grid.stepAcross);
    if (!previous.fromAbove.empty() && !isoline.fromBelow.empty() &&
        (!makeStripQuads(grid.d, previous, isoline, polygons, polygonsRunCCW, &quads) ||
         !quadsToUvTriangles(quads, grid.d, &previous, &isoline, polygons, &uvs, makesFacets ? &triangles : nullptr,
                             outlines))) {
      return false;
    }
    previous = std::move(isoline);
  }
  if (!makesFacets) return true;
  if (dbgCheckStrips) {
    if (!sanityCheckForUvArr(face, &uvs, STRIP_TOL)) return A_FAIL(false, 8, "Defective uv array in faceting.");
    if (!checkUvTriangles(&uvs, &triangles)) return A_FAIL(false, 8, "Faceting produced defective triangles");
  }
  // A topology that stays too small refuses the points.
  if (uvs.size() >= (*topology)->getMaxNumPoints())
    (void)FacetedTopology::upgradeFacetedTopology(*topology, FacetedTopology::FT_WIDE);
  if (!createFacetedTopology(face, &uvs, &triangles, topology->get())) return false;
  if (dbgCheckMeshedFaceTolerance &&
      facetToleranceCheck(face, uvs, triangles, *control, /*print=*/true, /*oneBased=*/false)) {
    A_WARN(8, "facetToleranceCheck failed.");
  }
  return true;
}

// As the debug switches say. False: the facets are unsound.
bool inspectFacets(Face const* face, FacetedTopology const* topology) {
  if (dbgDumpMeshedFace) {
    stdOut().printf("Face tag = %4d\n", face->getTag());
    dumpFacetedTopology(topology);
  }
  return !dbgCheckStrips || facetedTopolSanityCheck(face, topology) || A_FAIL(false, 8, "Defective faceted topolgy");
}

}

Err triangulateFaceByMeshing(Face const* face, FacetCntrl const* control, Owner<FacetedTopology>* topology,
                             OwnerArr<Arr<double[2]>>* outlines) {
  bool const makesFacets = topology && *topology;
  if (!face || !control || (!makesFacets && !outlines))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to triangulateFaceByMeshing.");
  if (outlines) outlines->clear();
  if (dbgDrawMeshedFace)
    for (int i = 0; i < 2; ++i) dbgDrawFace(face);

  StripGrid grid;
  if (Err err = makeGrid(face, control, &grid)) return err;
  if (needsTooManyPoints(findBox(face), grid)) return A_FAIL(ERR_FAILURE, 5, "The steps are too small for the face.");
  if (!hasOuterLoop(face)) return ERR_FAILURE;
  // Where the boundary is narrow, curves through its points may pass each other.
  for (bool const followsCurves : {true, false}) {
    grid.followsCurves = followsCurves;
    Arr<LoopPolygon> const polygons = makePolygons(face, grid);
    if (needsTooManyPoints(findBox(polygons), grid)) continue;  // a curve may lead far away from its points
    Arr<double> const isolineValues = findIsolineValues(polygons, grid);
    if (isolineValues.empty()) return ERR_FAILURE;
    if (triangulateStrips(face, control, grid, isolineValues, polygons, topology, outlines) &&
        (!makesFacets || inspectFacets(face, topology->get()))) {
      return ERR_SUCCESS;
    }
    if (makesFacets) (*topology)->clear();
    if (outlines) outlines->clear();
  }
  return ERR_TRIANGULATION;
}
