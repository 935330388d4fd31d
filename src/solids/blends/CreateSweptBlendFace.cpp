/*
 * Builds one side face of a blend between a bottom and a top profile piece, together with the
 * edges around it. A builder does the work in a fixed order: the surface, the face with an empty
 * loop, the profile edges, the side edges. The surface step also leaves the UV points of the
 * boundary and the normal flag in the builder, where the later steps read them. A ruled face takes
 * the same route with a null path and transport, and differs only in how its surface and UV points
 * come about.
 */
#include "solids/blends/CreateSweptBlendFace.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendFaceEdges.h"
#include "solids/blends/RuledSurfCurveUvs.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendSurface.h"
#include "solids/sweptSurfaces/CreateSweptBlendSurface_OLD.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/Transport.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// Entry 0 of each pair belongs to the bottom or to the start, entry 1 to the top or to the end.
class SweptBlendFaceBuilder {
 public:
  SweptBlendFaceBuilder(Geometry* geom, GCurve const* bottomCurve, GCurve const* topCurve, double const* bottomStart,
                        double const* topStart)
      : m_geom(geom), m_curves{bottomCurve, topCurve}, m_starts{XYZ(bottomStart), XYZ(topStart)} {}

  Err makeSweptSurface(GCurve const& path, Transport const& transport, CreateSweptSolidOptions const* options);
  Err makeRuledSurface();
  Err addFace(FaceHist const& hist);
  Err addProfileEdge(int side, EdgeHist const& hist, Face* endFace);
  Err addSideEdge(int end, Edge* shared, EdgeHist const* hist);

  Face* getFace() const { return m_face; }
  Edge* getProfileEdge(int side) const { return m_profileEdges[side]; }
  Edge* getSideEdge(int end) const { return m_sideEdges[end]; }

 private:
  Geometry* m_geom;
  GCurve const* m_curves[2];
  XYZ m_starts[2];
  Owner<Surface> m_surface;
  bool m_normalFlipped = false;
  SweptBlendSurfUVData m_images;
  Face* m_face = nullptr;
  EdgeLoop* m_loop = nullptr;
  Edge* m_profileEdges[2] = {nullptr, nullptr};
  Edge* m_sideEdges[2] = {nullptr, nullptr};
};

// Keeps ERR_SINGULAR apart, so that a caller can tell it from other failures; everything else that
// went wrong, a missing surface included, becomes ERR_FAILURE.
Err checkSurface(Err err, Owner<Surface> const& surface) {
  if (err == ERR_SINGULAR) return err;
  return err || !surface ? ERR_FAILURE : ERR_SUCCESS;
}

Err SweptBlendFaceBuilder::makeSweptSurface(GCurve const& path, Transport const& transport,
                                            CreateSweptSolidOptions const* options) {
  Arr<GCurve const*> profiles;
  Owner<GCurve> standIns[2];
  for (int side : {0, 1}) {
    if (!m_curves[side]) standIns[side].reset(new GLine(m_starts[side], m_starts[side]));
    profiles.append(m_curves[side] ? m_curves[side] : standIns[side].get());
  }
  TessEpsCntrl const& tols = m_geom->getTessEpsCntrl();
  if (options && options->getUseOldCreateSweptBlendSurface()) {
    Err const err = createSweptBlendSurface_OLD(
        &path, /*extendedPathParams=*/nullptr, profiles[0], profiles[1], transport, tols, /*bSetSurfEnvelope=*/true,
        &m_surface, &m_normalFlipped, /*poSideCurve0=*/nullptr, /*poSideCurve1=*/nullptr, &m_images, options);
    return checkSurface(err, m_surface);
  }
  Arr<double> params;
  for (int end : {0, 1}) params.append(path.getEndParam(end));
  Err const err = createMultiSectionSweptBlendSurface(&path, /*extendedPathParams=*/nullptr, params, profiles,
                                                      transport, tols, /*bSetSurfEnvelope=*/true, &m_surface,
                                                      &m_normalFlipped, /*poSideCurve0=*/nullptr,
                                                      /*poSideCurve1=*/nullptr, &m_images, options);
  return checkSurface(err, m_surface);
}

// Unlike in the swept case, creating the surface yields no UV points here. They are computed
// afterwards from the surface and its type, and the side edges are derived from those of the
// profiles.
Err SweptBlendFaceBuilder::makeRuledSurface() {
  Err err = ERR_SUCCESS;
  RuledSurf::RuledSurfGeomType type = RuledSurf::RuledSurfBad;
  m_surface = createRuledSurf_DEPRECATED(m_curves[0], m_curves[1], m_starts[0], m_starts[1], /*envelope=*/false, &err,
                                         &type, &m_normalFlipped);
  if (Err const failure = checkSurface(err, m_surface)) return failure;
  double points[2][3];
  for (int side : {0, 1}) std::copy_n(static_cast<double const*>(m_starts[side]), 3, points[side]);
  if (getTopBottomEdgeUvs(type, m_surface.get(), m_curves, points, m_geom->getTessEpsCntrl(), m_images.m_profileUVs,
                          /*isArc=*/nullptr))
    return ERR_FAILURE;
  Arr<UV> const& bottom = m_images.m_profileUVs[0];
  Arr<UV> const& top = m_images.m_profileUVs[1];
  if (bottom.empty() || top.empty()) return A_FAIL(ERR_FAILURE, 5, "Too few surface parameters.");
  // Bottom comes before top, so each side edge leads from the bottom to the top. With bottom
  // points (0,0), (1,0) and top points (0,1), (1,1), the start edge gets (0,0), (0,1) and the end
  // edge (1,0), (1,1).
  for (Arr<UV> const* image : {&bottom, &top}) {
    m_images.m_sideUVs[0].append(image->front());
    m_images.m_sideUVs[1].append(image->back());
  }
  return ERR_SUCCESS;
}

Err SweptBlendFaceBuilder::addFace(FaceHist const& hist) {
  m_face = new Face(&hist, m_surface.release(), m_geom, m_normalFlipped);
  // Envelopes are left out here and in the later steps that add to a loop; createSweptBlendFace
  // brings them up to date once at the end.
  m_loop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  return m_loop ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Cannot add loop to face");
}

// Both edges run with their curves. The loop of the bottom end face grows backwards, so that either end face looks out of the
// solid.
Err SweptBlendFaceBuilder::addProfileEdge(int side, EdgeHist const& hist, Face* endFace) {
  // The face narrows to a point on this side: there is no edge, and the null entry in
  // m_profileEdges tells addSideEdge so.
  if (!m_curves[side]) return ERR_SUCCESS;
  bool const isArc = m_curves[side]->curveType() == GCT_ARC;
  auto* const edge = new Edge(m_geom, &hist, m_face, endFace, /*flip=*/side == 1, isArc);
  for (UV const& uv : m_images.m_profileUVs[side]) {
    Err const err = edge->addEdgePnt(/*side=*/0, uv, /*updateEnvelopes=*/false, /*ignored=*/false,
                                     /*startFresh=*/false);
    // A singular point does not stop the edge; any other error does.
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  }
  edge->set3DArc(isArc);
  m_loop->append(edge, /*updateEnvelopes=*/false);
  m_profileEdges[side] = edge;
  if (!endFace) return ERR_SUCCESS;

  EdgeLoop* const endLoop = endFace->getFirstLoop();
  if (!endLoop) return A_FAIL(ERR_FAILURE, 5, "Face has no loops");
  // New bottom edges go to the front: pieces 0, 1, 2 leave the loop as 2, 1, 0, while a top loop
  // reads 0, 1, 2. An empty loop has nothing to insert before, so its first edge is appended.
  if (side == 0 && endLoop->first()) {
    edge->insertBefore(endLoop->first(), endFace, /*updateEnvelopes=*/false);
  } else {
    endLoop->append(edge, /*updateEnvelopes=*/false);
  }
  return ERR_SUCCESS;
}

Err SweptBlendFaceBuilder::addSideEdge(int end, Edge* shared, EdgeHist const* hist) {
  // Without a shared edge, one is made from the history and comes back through the pointer, so
  // from here on shared is the edge in use either way.
  if (provideBlendFaceEdge(m_geom, m_face, m_images.m_sideUVs[end], hist, /*flip=*/end == 0, m_images.m_sideIsArc[end],
                           &shared))
    return ERR_FAILURE;
  // The loop holds bottom, top, start by now, and the end edge belongs between the first two:
  // bottom, end, top, start. Without a bottom edge it holds top, start, and appending gives top,
  // start, end, which is the same cycle.
  if (end == 1 && m_profileEdges[0]) {
    shared->insertAfter(m_loop->first(), m_face, /*updateEnvelopes=*/false);
  } else {
    m_loop->append(shared, /*updateEnvelopes=*/false);
  }
  m_sideEdges[end] = shared;
  return ERR_SUCCESS;
}

}

Err createSweptBlendFace(GCurve const* path, Transport const* transport, double const* bottomStart,
                         double const* topStart, GCurve const* bottomCurve, EdgeHist const& bottomEdgeHist,
                         GCurve const* topCurve, EdgeHist const& topEdgeHist, FaceHist const& faceHist,
                         Face* bottomFace, Face* topFace, Geometry* geom, Face** outFace, Edge* startEdge,
                         EdgeHist const* startEdgeHist, Edge* endEdge, EdgeHist const* endEdgeHist,
                         Edge** outBottomEdge, Edge** outTopEdge, Edge** outStartEdge, Edge** outEndEdge,
                         CreateSweptSolidOptions const* options) {
  // Cleared before the checks, so that the outputs are null after a failure.
  if (outFace) *outFace = nullptr;
  for (Edge** output : {outBottomEdge, outTopEdge, outStartEdge, outEndEdge})
    if (output) *output = nullptr;
  // The first test rejects a path without a transport and the reverse. Each side edge needs either
  // an edge to share or a history to make one from.
  if (!path != !transport || !geom || (!bottomCurve && !topCurve) || (!startEdge && !startEdgeHist) ||
      (!endEdge && !endEdgeHist))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptBlendFace");

  SweptBlendFaceBuilder builder(geom, bottomCurve, topCurve, bottomStart, topStart);
  // This error goes out as it is, so ERR_SINGULAR reaches the caller; failures of the later steps
  // become ERR_FAILURE.
  if (Err const err = path ? builder.makeSweptSurface(*path, *transport, options) : builder.makeRuledSurface())
    return err;
  // The order counts: the end edge is inserted after the first edge of the loop, which must be the
  // bottom edge where there is one, and it expects the start edge to be in place.
  if (builder.addFace(faceHist) || builder.addProfileEdge(0, bottomEdgeHist, bottomFace) ||
      builder.addProfileEdge(1, topEdgeHist, topFace) || builder.addSideEdge(0, startEdge, startEdgeHist) ||
      builder.addSideEdge(1, endEdge, endEdgeHist))
    return ERR_FAILURE;
  builder.getFace()->updateEnvelope(/*updateLoops=*/true);

  if (outFace) *outFace = builder.getFace();
  if (outBottomEdge) *outBottomEdge = builder.getProfileEdge(0);
  if (outTopEdge) *outTopEdge = builder.getProfileEdge(1);
  if (outStartEdge) *outStartEdge = builder.getSideEdge(0);
  if (outEndEdge) *outEndEdge = builder.getSideEdge(1);
  return ERR_SUCCESS;
}

Err createRuledFace(double const* bottomStart, double const* topStart, GCurve const* bottomCurve,
                    EdgeHist const& bottomEdgeHist, GCurve const* topCurve, EdgeHist const& topEdgeHist,
                    FaceHist const& faceHist, Face* bottomFace, Face* topFace, Geometry* geom, Face** outFace,
                    Edge* startEdge, EdgeHist const* startEdgeHist, Edge* endEdge, EdgeHist const* endEdgeHist,
                    Edge** outBottomEdge, Edge** outTopEdge, Edge** outStartEdge, Edge** outEndEdge) {
  if (!geom || (!bottomCurve && !topCurve) || (!startEdge && !startEdgeHist) || (!endEdge && !endEdgeHist))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createRuledFace");
  return createSweptBlendFace(/*path=*/nullptr, /*transport=*/nullptr, bottomStart, topStart, bottomCurve,
                              bottomEdgeHist, topCurve, topEdgeHist, faceHist, bottomFace, topFace, geom, outFace,
                              startEdge, startEdgeHist, endEdge, endEdgeHist, outBottomEdge, outTopEdge, outStartEdge,
                              outEndEdge, /*options=*/nullptr);
}
