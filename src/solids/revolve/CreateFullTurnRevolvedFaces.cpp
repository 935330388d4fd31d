#include "solids/revolve/CreateFullTurnRevolvedFaces.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "solids/revolve/RevolvedProfile.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateRevolved";

namespace {

// What one profile curve sweeps: half a turn from the start, then the other half. Seam i is where half i begins.
struct Band {
  RevolvedProfile profile;
  Face* halves[2] = {nullptr, nullptr};
  Edge* seams[2] = {nullptr, nullptr};
};

class FullTurnBuilder {
 public:
  FullTurnBuilder(Geometry* geometry, Frame const& frame, double startAngle, int sideFaceKey0, int auxFaceKey,
                  int edgeKey, ElementId gStyleId, ElementId renderStyleId, CreateRevolvedSolidOptions const* options)
      : m_geom(geometry),
        m_frame(frame),
        m_startAngle(startAngle),
        m_sideFaceKey0(sideFaceKey0),
        m_auxFaceKey(auxFaceKey),
        m_edgeKey(edgeKey),
        m_gStyleId(gStyleId),
        m_renderStyleId(renderStyleId),
        m_options(options) {}

  Err addLoop(CurveLoop const& loop) const {
    Arr<Band> bands;
    for (Owner<GCurve> const& curve : loop.getCurves()) {
      Band band;
      band.profile = RevolvedProfile(m_frame, curve.get());
      if (!addFaces(band)) continue;
      if (Err const err = createFullTurnProfileEdges(band)) return err;
      if (!bands.empty()) {
        if (Err const err = createFullTurnVertexArcs(band, bands.back())) return err;
      }
      bands.append(band);
    }
    if (bands.empty()) return ERR_SUCCESS;
    if (!loop.isOpen()) return createFullTurnVertexArcs(bands.front(), bands.back());
    if (Err const err = createFullTurnEndArcs(bands.front(), 0)) return err;
    return createFullTurnEndArcs(bands.back(), 1);
  }

 private:
  // False: the curve lies on the axis.
  bool addFaces(Band& band) const {
    Owner<Surface> surface = band.profile.createSurface(m_geom->getTessEpsCntrl(), m_options);
    if (!surface) return false;
    int const tag = band.profile.getCurve()->getTag();
    Owner<Surface> surfaces[2] = {nullptr, surface->copy(/*copyEnvelope=*/false)};
    surfaces[0] = std::move(surface);
    for (int half : {0, 1}) {
      FaceHist const hist(m_sideFaceKey0, tag, half == 0 ? m_auxFaceKey : -m_auxFaceKey);
      auto* const face = new Face(&hist, surfaces[half].release(), m_geom, band.profile.flipsNormal());
      if (m_gStyleId != -1) face->setGStyleId(m_gStyleId);
      if (m_renderStyleId != -1) face->setRenderStyleId(m_renderStyleId);
      band.halves[half] = face;
    }
    return true;
  }

  // Both seams lie between the halves.
  Err createFullTurnProfileEdges(Band& band) const {
    RevolvedProfile const& profile = band.profile;
    Arr<double> params;
    if (profile.findParams(m_geom->getTessEpsCntrl(), &params)) return ERR_TOPOLOGY;
    Arr<EdgePnt> pnts[2] = {Arr<EdgePnt>(params.size()), Arr<EdgePnt>(params.size())};
    for (int k = 0; k < params.size(); ++k) {
      UV const start = profile.getUV(m_startAngle, params[k]);
      EdgePnt &atStart = pnts[0][k], &opposite = pnts[1][k];
      atStart.set(0, start);
      rotateRevolvedUV(profile.getKind(), TWO_PI, start, atStart[1]);
      rotateRevolvedUV(profile.getKind(), PI, start, opposite[0]);
      opposite.set(1, opposite[0]);
    }
    for (int i : {0, 1}) {
      EdgeHist const hist(CurveProjection, profile.getCurve()->getTag(), i == 0 ? 1 : -1, m_edgeKey);
      band.seams[i] = addEdge(hist, band.halves[0], band.halves[1], /*isFlipped=*/i == 0, profile.isArc(), pnts[i]);
    }
    for (int half : {0, 1}) {
      EdgeLoop* const loop = band.halves[half]->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      loop->append(band.seams[half], /*updateEnvelopes=*/true);
      band.seams[1 - half]->insertAfter(band.seams[half], band.halves[half], /*updateEnvelopes=*/true);
    }
    return ERR_SUCCESS;
  }

  // The arcs that the vertex sweeps at which the band follows the previous one.
  Err createFullTurnVertexArcs(Band const& band, Band const& previous) const {
    double const radius = band.profile.getRadius(0);
    if (isPole(radius)) return ERR_SUCCESS;
    // No face can have an edge twice in its loop, as that of a closed curve would.
    if (band.halves[0] == previous.halves[0]) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
    for (int half : {0, 1}) {
      Arr<EdgePnt> pnts;
      if (resizeForArc(*m_geom, radius, PI, &pnts)) return ERR_TOPOLOGY;
      band.profile.sweepEnd(0, m_startAngle + half * PI, PI, /*side=*/0, pnts);
      previous.profile.sweepEnd(1, m_startAngle + half * PI, PI, /*side=*/1, pnts);
      EdgeHist const hist(SweptEdge, band.profile.getCurve()->getTag(), half, -1);
      Edge* const arc =
          addEdge(hist, band.halves[half], previous.halves[half], /*isFlipped=*/false, /*isArc=*/true, pnts);
      arc->insertAfter(band.seams[half], band.halves[half], /*updateEnvelopes=*/true);
      arc->insertBefore(previous.seams[half], previous.halves[half], /*updateEnvelopes=*/true);
    }
    return ERR_SUCCESS;
  }

  // All of what such a corner sweeps is one point.
  bool isPole(double radius) const { return radius <= m_geom->getVertexTol() / 2; }

  // The border that a free end of an open loop sweeps.
  Err createFullTurnEndArcs(Band const& band, int end) const {
    double const radius = band.profile.getRadius(end);
    if (isPole(radius)) return ERR_SUCCESS;
    for (int half : {0, 1}) {
      Arr<EdgePnt> pnts;
      if (resizeForArc(*m_geom, radius, PI, &pnts)) return ERR_TOPOLOGY;
      band.profile.sweepEnd(end, m_startAngle + half * PI, PI, /*side=*/0, pnts);
      EdgeHist const hist(SweptEdge, band.profile.getCurve()->getTag(), half, end);
      Face* const face = band.halves[half];
      Edge* const arc = addEdge(hist, face, /*face1=*/nullptr, /*isFlipped=*/end == 1, /*isArc=*/true, pnts);
      if (end == 1) {
        arc->insertBefore(band.seams[half], face, /*updateEnvelopes=*/true);
      } else {
        arc->insertAfter(band.seams[half], face, /*updateEnvelopes=*/true);
      }
    }
    return ERR_SUCCESS;
  }

  Edge* addEdge(EdgeHist const& hist, Face* face0, Face* face1, bool isFlipped, bool isArc,
                Arr<EdgePnt> const& pnts) const {
    auto* const edge = new Edge(m_geom, &hist, face0, face1, isFlipped, isArc);
    if (m_gStyleId != -1) edge->setGStyleId(m_gStyleId);
    replaceEdgePnts(*edge, pnts);
    return edge;
  }

  Geometry* m_geom;
  Frame m_frame;
  double m_startAngle;
  int m_sideFaceKey0, m_auxFaceKey, m_edgeKey;
  ElementId m_gStyleId, m_renderStyleId;
  CreateRevolvedSolidOptions const* m_options;
};

}

Err createFullTurnRevolvedFaces(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                                OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle,
                                Geometry* geometry, int auxFaceKey, int edgeKey, ElementId gStyleId,
                                ElementId renderStyleId, CreateRevolvedSolidOptions const* options, int sideFaceKey0) {
  if (auxFaceKey == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 10, "Invalid auxFaceKey");
  auto const [lower, upper] = std::minmax({startAngle, endAngle});
  double const angle = upper - lower;
  if (!(angle > FULL_TURN_BOUND) || !std::isfinite(angle) || loops.empty() || !geometry ||
      !geometry->getCurGeomGenerator())
    return ERR_BAD_ARGUMENTS;

  FullTurnBuilder const builder(geometry, Frame(origin, xAxis, yAxis, zAxis), lower, sideFaceKey0, auxFaceKey, edgeKey,
                                gStyleId, renderStyleId, options);
  for (int i = 0; i < loops.size(); ++i) {
    if (Err const err = builder.addLoop(*loops[i])) return err;
  }
  if (geometry->allEdgeCount() == 0) return A_FAIL(ERR_FAILURE, 5, "No face has been created");
  return ERR_SUCCESS;
}
