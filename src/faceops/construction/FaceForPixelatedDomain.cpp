#include "faceops/construction/FaceForPixelatedDomain.h"

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/repair/PeriodicityGaps.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

bool hasKnownSurfaceType(Face const* face) {
  SurfaceType const type = face->surfaceType();
  return (type >= SURF_TYPE_PLANE && type <= SURF_TYPE_HERMITESURF) || type == SURF_TYPE_OFFSETSURF;
}

struct BoundaryLoop {
  CurveLoop m_curves{/*open=*/false};
  Arr<UV> m_middles;  // of the curves
};

// Turns the loops of a domain into curves on a surface.
class LoopMaker {
 public:
  LoopMaker(Surface const* surface, PlanarPixelGrid const& grid, bool reverseLoops, bool oneCurvePerChain)
      : m_surface(surface), m_grid(grid), m_reverseLoops(reverseLoops), m_oneCurvePerChain(oneCurvePerChain) {}

  Err make(PixelatedLoop const& pixels, BoundaryLoop* loop) const {
    constexpr int MIN_VERTICES = 4;
    if (pixels.size() < MIN_VERTICES) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                    "Invalid input for constructFaceForPixelatedDomain: PixelatedLoop has fewer than four vertices.");
    }
    PixelatedLoopTraverser start(pixels, m_reverseLoops);
    if (!start.isAtStartOfCollinearChain()) start.moveToEndOfCollinearChain();
    for (int numDone = 0; numDone < pixels.size();) {
      PixelatedLoopTraverser end = start;
      end.moveToEndOfCollinearChain();
      int const numEdges = start.getNumEdgesToVertex(end.getVertexIndex());
      if (numEdges < 1) {
        return A_FAIL(ERR_FAILURE, 8,
                      "Inconsistency in constructFaceForPixelatedDomain: numEdgesInChain is zero. Please file a SPR.");
      }
      if (Err const err = addChain(pixels, start.getVertexIndex(), numEdges, loop)) return err;
      numDone += numEdges;
      start = end;
    }
    return ERR_SUCCESS;
  }

 private:
  int const* getVertex(PixelatedLoop const& pixels, int start, int numSteps) const {
    int const index = m_reverseLoops ? start - numSteps + pixels.size() : start + numSteps;
    return pixels[index % pixels.size()];
  }

  Err addChain(PixelatedLoop const& pixels, int start, int numEdges, BoundaryLoop* loop) const {
    int const *const first = getVertex(pixels, start, 0), *const last = getVertex(pixels, start, numEdges);
    if (sameSingularPoint(m_surface, m_grid.getGridVertexUV(first), m_grid.getGridVertexUV(last),
                          TessEpsCntrl().getVertexEps())) {
      return ERR_SUCCESS;
    }
    if (m_oneCurvePerChain) {
      Err const err = addCurve(first, last, loop);
      return err == ERR_SINGULAR ? ERR_SUCCESS : err;
    }
    for (int i = 0; i < numEdges; ++i) {
      if (Err const err = addCurve(getVertex(pixels, start, i), getVertex(pixels, start, i + 1), loop)) return err;
    }
    return ERR_SUCCESS;
  }

  Err addCurve(int const* from, int const* to, BoundaryLoop* loop) const {
    UV const uvFrom = m_grid.getGridVertexUV(from), uvTo = m_grid.getGridVertexUV(to);
    Owner<GCurve> curve;
    Err err;
    if (from[0] == to[0] || from[1] == to[1]) {
      int const varying = from[0] == to[0] ? 1 : 0;
      err = m_surface->createIsoparametricCurve(varying, uvFrom[varying], uvTo[varying], uvFrom[1 - varying], &curve);
    } else {
      GLine const line(XYZ(uvFrom.u, uvFrom.v, 0), XYZ(uvTo.u, uvTo.v, 0));
      err = m_surface->convertParametricCurveTo3DCurve(&line, &curve);
    }
    if (err == ERR_SINGULAR) return err;
    if (err || !curve) {
      return A_FAIL(ERR_FAILURE, 8,
                    "createIsoparametricCurve failed in constructFaceForPixelatedDomain. Please file a SPR.");
    }
    loop->m_curves.appendOwned(std::move(curve));
    loop->m_middles.append((uvFrom + uvTo) * 0.5);
    return ERR_SUCCESS;
  }

  Surface const* const m_surface;
  PlanarPixelGrid const& m_grid;
  bool const m_reverseLoops, m_oneCurvePerChain;
};

// A curve on the seam of a closed surface is projected to either side of it. The grid tells to which.
Err moveEdgesToGrid(EdgeLoop* loop, Arr<UV> const& middles) {
  Face const* const face = loop->getFace();
  int i = 0;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment(), ++i) {
    EdgePnt middle;
    if (it.data()->evalUV(0.5, &middle)) return ERR_FAILURE;
    for (int coordinate : {0, 1}) {
      double period;
      if (!face->isParamCyclic(coordinate, &period)) continue;
      double const numPeriods = std::round((middles[i][coordinate] - middle[0][coordinate]) / period);
      shiftEdgeOnFace(it.data(), /*side=*/0, coordinate, numPeriods * period);
    }
  }
  loop->updateOpenStatus(TessEpsCntrl());
  return ERR_SUCCESS;
}

Err projectLoops(OwnerArr<BoundaryLoop> const& loops, PlanarPixelGrid const& grid, Face* face, Geometry* geometry) {
  double corners[2][2];
  if (grid.getPixelDomain(corners)) return ERR_FAILURE;
  face->updateEnvelopeForEnv(Envelope(corners), /*force=*/false);
  for (int i = 0; i < loops.size(); ++i) {
    EdgeLoop* edges;
    if (face->projectCurveLoopOnto(&loops[i]->m_curves, /*dir=*/nullptr, geometry, &edges, /*copyTags=*/false,
                                   /*reversed=*/false) ||
        moveEdgesToGrid(edges, loops[i]->m_middles)) {
      return A_FAIL(ERR_FAILURE, 5, "Face::projectCurveLoopOnto failed in constructFaceForPixelatedDomain.");
    }
    face->updateEnvelope(/*updateLoops=*/true);
  }
  return ERR_SUCCESS;
}

}

Err constructFaceForPixelatedDomain(Face const* face, PlanarPixelGrid const& grid, PixelatedDomain const& domain,
                                    bool reverseLoops, bool oneCurvePerChain, Face** newFace, Geometry* geometry) {
  if (newFace) *newFace = nullptr;
  Surface const* const surface = face ? face->getSurface() : nullptr;
  if (!surface || !newFace || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for constructFaceForPixelatedDomain.");
  if (!hasKnownSurfaceType(face)) {
    A_WARN(
        8,
        "Unexpected surface type in constructFaceForPixelatedDomain(). Please file a SPR to check if the new surface "
        "type(s) conform to assumptions used in checking for a singular edge chain.");
  }
  if (domain.empty()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for constructFaceForPixelatedDomain: PixelatedDomain has no boundary loops.");
  }

  OwnerArr<BoundaryLoop> loops;
  LoopMaker const maker(surface, grid, reverseLoops, oneCurvePerChain);
  for (PixelatedLoop const& pixels : domain) {
    Owner<BoundaryLoop> loop(new BoundaryLoop);
    if (Err const err = maker.make(pixels, loop.get())) return err;
    loops.append(std::move(loop));
  }
  for (int i = 0; i < loops.size(); ++i) {
    loops[i]->m_curves.updateOpenStatus(TessEpsCntrl());
    if (loops[i]->m_curves.isOpen()) {
      return A_FAIL(ERR_FAILURE, 8, "Inconsistency in constructFaceForPixelatedDomain: a boundary CurveLoop is open.");
    }
  }

  bool const isFlipped = !isNormalAlongParameters(*surface) != reverseLoops;
  *newFace = new Face(/*hist=*/nullptr, surface->copy(/*copyEnvelope=*/false).release(), geometry, isFlipped);
  return projectLoops(loops, grid, *newFace, geometry);
}
