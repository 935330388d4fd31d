#include "faceops/construction/FaceForPixelatedDomain.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

bool hasKnownSurfaceType(Face const* face) {
  SurfaceType const type = face->surfaceType();
  return (type >= SURF_TYPE_PLANE && type <= SURF_TYPE_HERMITESURF) || type == SURF_TYPE_OFFSETSURF;
}

// Turns the loops of a domain into curves on a surface.
class LoopMaker {
 public:
  LoopMaker(Surface const* surface, PlanarPixelGrid const& grid, bool reverseLoops, bool oneCurvePerChain)
      : m_surface(surface), m_grid(grid), m_reverseLoops(reverseLoops), m_oneCurvePerChain(oneCurvePerChain) {}

  Err make(PixelatedLoop const& pixels, CurveLoop* curves) const {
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
      if (Err const err = addChain(pixels, start.getVertexIndex(), numEdges, curves)) return err;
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

  Err addChain(PixelatedLoop const& pixels, int start, int numEdges, CurveLoop* curves) const {
    int const *const first = getVertex(pixels, start, 0), *const last = getVertex(pixels, start, numEdges);
    if (sameSingularPoint(m_surface, m_grid.getGridVertexUV(first), m_grid.getGridVertexUV(last),
                          TessEpsCntrl().getVertexEps())) {
      return ERR_SUCCESS;
    }
    if (m_oneCurvePerChain) {
      Err const err = addCurve(first, last, curves);
      return err == ERR_SINGULAR ? ERR_SUCCESS : err;
    }
    for (int i = 0; i < numEdges; ++i) {
      if (Err const err = addCurve(getVertex(pixels, start, i), getVertex(pixels, start, i + 1), curves)) return err;
    }
    return ERR_SUCCESS;
  }

  Err addCurve(int const* from, int const* to, CurveLoop* curves) const {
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
    curves->appendOwned(std::move(curve));
    return ERR_SUCCESS;
  }

  Surface const* const m_surface;
  PlanarPixelGrid const& m_grid;
  bool const m_reverseLoops, m_oneCurvePerChain;
};

Err projectLoops(OwnerArr<CurveLoop> const& loops, PlanarPixelGrid const& grid, Face* face, Geometry* geometry) {
  double corners[2][2];
  if (grid.getPixelDomain(corners)) return ERR_FAILURE;
  face->updateEnvelopeForEnv(Envelope(corners), /*force=*/false);
  for (int i = 0; i < loops.size(); ++i) {
    if (face->projectCurveLoopOnto(loops[i], /*dir=*/nullptr, geometry, /*newLoop=*/nullptr, /*copyTags=*/false,
                                   /*reversed=*/false)) {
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

  OwnerArr<CurveLoop> loops;
  LoopMaker const maker(surface, grid, reverseLoops, oneCurvePerChain);
  for (PixelatedLoop const& pixels : domain) {
    Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
    if (Err const err = maker.make(pixels, loop.get())) return err;
    loops.append(std::move(loop));
  }
  for (int i = 0; i < loops.size(); ++i) {
    loops[i]->updateOpenStatus(TessEpsCntrl());
    if (loops[i]->isOpen()) {
      return A_FAIL(ERR_FAILURE, 8, "Inconsistency in constructFaceForPixelatedDomain: a boundary CurveLoop is open.");
    }
  }

  bool const isFlipped = !isNormalAlongParameters(*surface) != reverseLoops;
  *newFace = new Face(/*hist=*/nullptr, surface->copy(/*copyEnvelope=*/false).release(), geometry, isFlipped);
  return projectLoops(loops, grid, *newFace, geometry);
}
