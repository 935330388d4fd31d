#include "VHLR/quadtree/faces/RebuiltFaces.h"

#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/faces/LoopNesting.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FacesRemovalEdgeCleaner.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

bool splitDisjointContoursVHLR(Geometry* geom, Face* face, bool keepFirst, Arr<Face*>* newFaces, bool wholeLoops) {
  if (newFaces) newFaces->clear();
  Arr<EdgeLoop*> outer, holes;
  splitLoopsByOrientation(face, &outer, &holes);
  if (outer.size() < 2) return false;

  Arr<int> const outerOfHole = findLoopsAroundHoles(outer, holes, wholeLoops);
  std::vector<Arr<EdgeLoop*>> holesOfOuter(outer.size());
  for (int k = 0; k < holes.size(); ++k)
    if (outerOfHole[k] >= 0) holesOfOuter[outerOfHole[k]].append(holes[k]);

  auto const fail = [] {
    return A_FAIL(false, 8, "VHLR's version of splitDisjointContoursIntoSeparateFaces needs an error return!");
  };
  for (int i = keepFirst ? 1 : 0; i < outer.size(); ++i) {
    FaceHist const hist(SplitFace, face->getTag(), i);
    Face* const piece = face->copy(&hist, geom, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    if (!piece) return fail();
    if (newFaces) newFaces->append(piece);
    if (outer[i]->remapTo(piece, /*keepPoints=*/true)) return fail();
    for (EdgeLoop* hole : holesOfOuter[i])
      if (hole->remapTo(piece, /*keepPoints=*/true)) return fail();
    piece->updateEnvelope(/*updateLoops=*/true);
  }
  if (keepFirst)
    face->updateEnvelope(/*updateLoops=*/true);
  else
    geom->removeFace(face, /*makeInactive=*/false);
  return true;
}

Err uniformizeEdgePnts(Surface const* surface, Edge const* edge, Arr<EdgePnt>& pnts) {
  if (!edge) return ERR_FAILURE;
  int const n = edge->numPnts();
  if (n < 2) return ERR_BAD_ARGUMENTS;
  edge->getEdgePnts(&pnts);
  if (n == 2) return ERR_SUCCESS;

  Arr<EdgePnt> const old = pnts;
  Arr<double> lengths(n);  // along the edge, up to each point
  XYZ before, pnt;
  surface->evaluate(old[0][0], before);
  for (int i = 1; i < n; ++i) {
    surface->evaluate(old[i][0], pnt);
    lengths[i] = lengths[i - 1] + vecDist(before, pnt);
    before = pnt;
  }
  if (lengths[n - 1] < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Invalid edge in function uniformizeEdgePnts.");

  double share = 0;
  int segment = 1;  // by its end
  for (int i = 1; i < n - 1; ++i) {
    share += 1.0 / (n - 1);
    double const target = share * lengths[n - 1];
    while (segment < n - 1 && lengths[segment] < target) ++segment;
    double const s = (target - lengths[segment - 1]) / (lengths[segment] - lengths[segment - 1]);
    double uv[2];
    vecLinCom2d(1 - s, old[segment - 1][0], s, old[segment][0], uv);
    pnts[i] = EdgePnt(uv, nullptr);
  }
  return ERR_SUCCESS;
}

void uniformizeFaceEdgePoints(Face* face) {
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  Arr<EdgePnt> pnts;
  for (int i = edges.size() - 1; i >= 0; --i) {
    if (uniformizeEdgePnts(face->getSurface(), edges[i], pnts))
      A_WARN(8, "Error in function uniformizeEdgePnts has happend.");
    else
      edges[i]->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
  face->updateEnvelope(/*updateLoops=*/true);
}

void discardFaces(OwnerArr<FaceVHLR>& faces) {
  crs::Map<Geometry*, Owner<FacesRemovalEdgeCleaner>> cleaners;
  for (int i = 0; i < faces.size(); ++i) {
    if (faces[i]->getTypeCode() == FaceVHLR::TYPE_FACE && faces[i]->hasFlag(FaceVHLR::ENGINE_MADE)) {
      auto& face = static_cast<FaceFaceVHLR&>(*faces[i]);
      Owner<FacesRemovalEdgeCleaner>& cleaner = cleaners[face.m_geom];
      if (!cleaner) cleaner.reset(new FacesRemovalEdgeCleaner(face.m_geom));
      face.m_geom->removeFace(face.m_face, /*makeInactive=*/false, /*swappedEdges=*/nullptr, /*pOwnerFace=*/nullptr,
                              cleaner.get());
      face.m_face = nullptr;
    }
    faces[i]->discard();
  }
  faces.clear();
}
