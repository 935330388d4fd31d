#include "intersection/faceSplitting/FindCutsAlongSurface.h"

#include <algorithm>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/faceSplitting/RefineCutsAtCorners.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

// Across a thin face or its tip: such an edge would have both ends in one vertex.
static bool isTooShort(FaceSurfXSeg const& cut, Face const& face, double vertexTol) {
  if (cut.m_edgePnts.size() != 2) return false;
  XYZ start, end;
  face.evaluate(cut.m_edgePnts.front()[0], start);
  face.evaluate(cut.m_edgePnts.back()[0], end);
  return vecDist(start, end) <= vertexTol;
}

// Beside a pole of the face a cut turns so sharply that its chords would stray from the surface. They get a point between.
static void keepToSurface(FaceSurfXSeg* cut, Face const& face, Surface const& surface, double tessTol) {
  constexpr int MAX_ROUNDS = 6;
  for (int round = 0; round < MAX_ROUNDS; ++round) {
    Arr<EdgePnt> finer;
    for (EdgePnt const& pnt : cut->m_edgePnts) {
      if (!finer.empty()) {
        EdgePnt middle = EdgePnt::linCom(finer.back(), 0.5, pnt, 0.5);
        XYZ onChord;
        double dist = 0;
        face.evaluate(middle[0], onChord);
        if (!surface.projectPntToSurf(onChord, middle[1], &dist) && dist > tessTol &&
            !refineSurfIntPoint(face.getSurface(), &surface, middle[0], middle[1], middle[0], middle[1])) {
          finer.append(middle);
        }
      }
      finer.append(pnt);
    }
    if (finer.size() == cut->m_edgePnts.size()) return;
    cut->m_edgePnts = std::move(finer);
  }
}

Err findCutsAlongSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols, bool flipSurfaceNormal,
                         Arr<FaceSurfXSeg>* cuts) {
  auto const options =
      IntersectFaceWithSurfaceOptions().setFlipSurfaceNormal(flipSurfaceNormal).setOmitTangentialXSegs(true);
  bool isComplete = false;
  if (Err const err = intersectFaceWithSurface(face, surface, tols, cuts, &options, &isComplete)) return err;
  if (!isComplete) return A_FAIL(ERR_FAILURE, 5, "Cannot split a face where a cut along the surface is missing.");
  auto const last = std::remove_if(cuts->begin(), cuts->end(),
                                   [&](FaceSurfXSeg const& cut) { return isTooShort(cut, face, tols.getVertexEps()); });
  cuts->resize(static_cast<int>(last - cuts->begin()));
  refineCutsAtCorners(face, surface, tols, cuts);
  for (FaceSurfXSeg& cut : *cuts) keepToSurface(&cut, face, surface, tols.getTessTol());
  return ERR_SUCCESS;
}
